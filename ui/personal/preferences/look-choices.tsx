/*
 * Offers theme, density, corners and accent colour as ready-made choices that a pane can place
 * where it likes. Density, corners and accent are controlled: the value comes in through `tweaks`,
 * a pick goes out through `setTweak`, and the mark moves once the holder hands down a changed
 * record. The theme goes another way, through local state and `applyThemeMode`, and so needs no
 * props.
 */
import {
  ACCENT_COLORS,
  type Accent,
  applyThemeMode,
  type CornerRadius,
  type Density,
  filterAccentsForColorSafe,
  Icon,
  type NewLookTweaks,
  readThemeMode,
  type SetTweak,
  useRoving,
} from "@core";
import type { ThemeMode } from "@shared/bridge";
import { Check } from "lucide-react";
import { useState } from "react";
import { SegmentedControl } from "./preference-controls";

/** The panes and the quick panel change the same record, which the shell holds. */
export interface LookChoiceProps {
  tweaks: NewLookTweaks;
  setTweak: SetTweak;
}

const THEMES: readonly { value: ThemeMode; label: string }[] = [
  { value: "light", label: "Light" },
  { value: "dark", label: "Dark" },
  { value: "system", label: "System" },
];

const DENSITIES: readonly { value: Density; label: string }[] = [
  { value: "compact", label: "Compact" },
  { value: "comfy", label: "Comfortable" },
  { value: "roomy", label: "Roomy" },
];

const CORNERS: readonly { value: CornerRadius; label: string }[] = [
  { value: "sharp", label: "Sharp" },
  { value: "soft", label: "Soft" },
  { value: "round", label: "Round" },
];

const ACCENTS: readonly Accent[] = ["blue", "green", "violet", "rose", "amber"];
/** White could not be read on them. */
const LIGHT_ACCENTS: readonly Accent[] = ["green", "rose", "amber"];

export function ThemeChoice() {
  // The function itself is passed, not its result, so the mode is read at mount and not at each
  // render. A theme changed elsewhere shows here only after a new mount.
  const [mode, setMode] = useState(readThemeMode);
  const choose = (next: ThemeMode) => {
    // Both calls are needed: the state moves the mark in the control, the other puts the theme
    // into effect.
    setMode(next);
    applyThemeMode(next);
  };
  return <SegmentedControl label="Theme" options={THEMES} value={mode} onChange={choose} />;
}

export const DensityChoice = ({ tweaks, setTweak }: LookChoiceProps) => (
  <SegmentedControl
    label="Density"
    options={DENSITIES}
    value={tweaks.density}
    onChange={(density) => setTweak("density", density)}
  />
);

export const CornersChoice = ({ tweaks, setTweak }: LookChoiceProps) => (
  <SegmentedControl
    label="Corners"
    options={CORNERS}
    value={tweaks.radius}
    onChange={(radius) => setTweak("radius", radius)}
  />
);

export function AccentChoice({ tweaks, setTweak, label }: LookChoiceProps & { label: string }) {
  // Swatches and keyboard handling both take this filtered list, so the arrow keys cannot land on
  // an accent that is not drawn.
  const accents = filterAccentsForColorSafe(ACCENTS, tweaks.colorSafe);
  const choose = (accent: Accent) => setTweak("accent", accent);
  // `disabled` runs parallel to `values`, one entry for each accent; all are false because the
  // filter has already removed what may not be chosen.
  const roving = useRoving({
    values: accents,
    disabled: accents.map(() => false),
    current: tweaks.accent,
    axis: "both",
    onMove: choose,
  });
  return (
    <span className="swatches" role="radiogroup" aria-label={label}>
      {accents.map((accent) => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio button cannot hold an icon
        <button
          key={accent}
          type="button"
          role="radio"
          className="swatch"
          aria-checked={accent === tweaks.accent}
          aria-label={accent}
          title={accent}
          style={{
            "--of": ACCENT_COLORS[accent],
            "--ink": `var(--ink-${LIGHT_ACCENTS.includes(accent) ? "dark" : "light"})`,
          }}
          onClick={() => choose(accent)}
          {...roving(accent)}
        >
          <Icon icon={Check} size="sm" />
        </button>
      ))}
    </span>
  );
}
