/*
 * Shows the look settings in a compact dialog, with a way to the full preferences and back to the
 * classic interface. It uses the same choice components as the larger pane, and each change goes
 * out at once through `setTweak`, so closing the dialog has nothing to save or undo.
 */
import { Button, Dialog, type LookFont } from "@core";
import { Palette } from "lucide-react";
import type { ReactNode } from "react";
import { AccentChoice, CornersChoice, DensityChoice, type LookChoiceProps, ThemeChoice } from "./look-choices";
import { PreferenceSelect } from "./preference-controls";
import "./preferences.css";

/**
 * Unlike the list in the full pane, this one offers all five fonts to everybody, whichever is in
 * use. A new `LookFont` has to be added to both lists.
 */
const FONTS: readonly { value: LookFont; label: string }[] = [
  { value: "lato", label: "Lato" },
  { value: "inter", label: "Inter" },
  { value: "system", label: "System" },
  { value: "geist", label: "Geist" },
  { value: "plex", label: "IBM Plex" },
];

/**
 * Its own callbacks are taken out in the component, and the rest is passed to the choices as
 * `look`. Without `onMore` the button for further preferences is left out.
 */
export interface AppearancePanelProps extends LookChoiceProps {
  onSwitchClassic: () => void;
  /** Opens all preferences. */
  onMore?: () => void;
  onClose: () => void;
}

/** The look at a glance. The window stays in sight, so that each choice can be judged at once. */
export function AppearancePanel({ onSwitchClassic, onMore, onClose, ...look }: AppearancePanelProps) {
  return (
    <Dialog icon={Palette} title="Appearance" className="tq-tweaks" scrimClassName="tweaks-scrim" onClose={onClose}>
      <div className="tweaks">
        <Choice caption="Theme">
          <ThemeChoice />
        </Choice>
        <Choice caption="Accent">
          <AccentChoice label="Accent" {...look} />
        </Choice>
        <Choice caption="Density">
          <DensityChoice {...look} />
        </Choice>
        <Choice caption="Corners">
          <CornersChoice {...look} />
        </Choice>
        <Choice caption="Font">
          <PreferenceSelect
            label="Font"
            fit
            options={FONTS}
            value={look.tweaks.font}
            onChange={(font) => look.setTweak("font", font)}
          />
        </Choice>
      </div>
      <footer className="tweaks-foot">
        {onMore && (
          <Button kind="quiet" flush onClick={onMore}>
            More preferences...
          </Button>
        )}
        <Button onClick={onSwitchClassic}>Back to Classic</Button>
      </footer>
    </Dialog>
  );
}

/**
 * Gives each setting the same caption and spacing. The caption is a plain heading and labels no
 * control, which is why the font select gets its own `label`.
 */
const Choice = ({ caption, children }: { caption: string; children: ReactNode }) => (
  <div className="tweak">
    <h3 className="meta">{caption}</h3>
    {children}
  </div>
);
