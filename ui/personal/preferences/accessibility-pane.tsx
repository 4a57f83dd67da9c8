/*
 * Renders the accessibility preferences as rows of controlled inputs. Values come in through
 * `tweaks`, and each edit goes straight out through `setTweak`, so the pane keeps no draft and
 * needs no save step. Animations are the one setting that the system can overrule.
 */
import { FONT_SCALES, motionEnabled, prefersReducedMotion } from "@core";
import type { LookChoiceProps } from "./look-choices";
import { PreferenceRow, PreferenceSwitch, SegmentedControl } from "./preference-controls";

/**
 * Built once at module load, so the options array keeps its identity between renders. A scale of
 * 110 would be labelled "110%".
 */
const SCALES = FONT_SCALES.map((value) => ({ value, label: `${value}%` }));

export function AccessibilityPane({ tweaks, setTweak }: LookChoiceProps) {
  // Read during render and used three times below: for the hint, the shown state and the lock.
  // While it is true the switch is disabled, so the stored `animations` choice is not overwritten
  // from here.
  const reducedMotion = prefersReducedMotion();
  return (
    <>
      <PreferenceRow
        label="Allow animations"
        hint={
          reducedMotion ? "Off: your system asks for reduced motion." : "Turn off to remove transitions and motion."
        }
      >
        <PreferenceSwitch
          label="Allow animations"
          checked={motionEnabled(tweaks.animations, reducedMotion)}
          disabled={reducedMotion}
          onChange={(animations) => setTweak("animations", animations)}
        />
      </PreferenceRow>
      <PreferenceRow label="Underline links" hint="Underline links in messages and details.">
        <PreferenceSwitch
          label="Underline links"
          checked={tweaks.underlineLinks}
          onChange={(underlineLinks) => setTweak("underlineLinks", underlineLinks)}
        />
      </PreferenceRow>
      <PreferenceRow
        label="Colour-blind-safe accents"
        hint="Limits the accent choices to blue and amber, which stay distinct for red-green colour blindness."
      >
        <PreferenceSwitch
          label="Colour-blind-safe accents"
          checked={tweaks.colorSafe}
          onChange={(colorSafe) => setTweak("colorSafe", colorSafe)}
        />
      </PreferenceRow>
      <PreferenceRow label="Font scale" hint="Resizes message and interface text.">
        <SegmentedControl
          label="Font scale"
          options={SCALES}
          value={tweaks.fontScale}
          onChange={(fontScale) => setTweak("fontScale", fontScale)}
        />
      </PreferenceRow>
    </>
  );
}
