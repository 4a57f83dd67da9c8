/*
 * Shows a modal panel for theme, accent, density, corners and font, where each choice takes effect
 * without a save step. The theme goes its own way: it is read and applied through the theme
 * functions, with a copy in state for the control. The other four are drawn from `tweaks` and
 * handed to `setTweak`, so the caller owns them and must pass the new values back for the controls
 * to move.
 */
import { Check, Palette, X } from "lucide-react";
import { type ReactNode, useState } from "react";
import {
  ACCENT_COLORS,
  type Accent,
  Button,
  type CornerRadius,
  type Density,
  filterAccentsForColorSafe,
  Icon,
  IconButton,
  type LookFont,
  type NewLookTweaks,
  Segmented,
  Select,
  type SetTweak,
} from "../../look";
import { OverlayLayer } from "../../overlay";
import { applyThemeMode, readThemeMode } from "../../theme";
import "./dialogs.css";

/**
 * `as const` keeps the values as literal types, so that what the control hands back fits the theme
 * mode and isn't just any string.
 */
const THEMES = [
  { value: "light", label: "Light" },
  { value: "dark", label: "Dark" },
  { value: "system", label: "System" },
] as const;

/**
 * The value is what gets passed to `setTweak`, the label only what is read: "comfy" appears as
 * "Comfortable".
 */
const DENSITIES: { value: Density; label: string }[] = [
  { value: "compact", label: "Compact" },
  { value: "comfy", label: "Comfortable" },
  { value: "roomy", label: "Roomy" },
];

const CORNERS: { value: CornerRadius; label: string }[] = [
  { value: "sharp", label: "Sharp" },
  { value: "soft", label: "Soft" },
  { value: "round", label: "Round" },
];

const FONTS: { value: LookFont; label: string }[] = [
  { value: "lato", label: "Lato" },
  { value: "inter", label: "Inter" },
  { value: "system", label: "System" },
  { value: "geist", label: "Geist" },
  { value: "plex", label: "IBM Plex" },
];

/**
 * Object.keys is typed as plain strings, hence the cast. The table's order is the order of the
 * swatches, and an accent added there shows up here by itself.
 */
const ACCENTS = Object.keys(ACCENT_COLORS) as Accent[];
/** Accents on which white could not be read. */
const LIGHT_ACCENTS: readonly Accent[] = ["green", "rose", "amber"];

export interface AppearancePanelProps {
  tweaks: NewLookTweaks;
  setTweak: SetTweak;
  /**
   * Required, unlike the way to all preferences, whose button is left out when no handler is
   * given.
   */
  onSwitchClassic: () => void;
  /** Opens all preferences. */
  onMore?: () => void;
  onClose: () => void;
}

/** The look at a glance. The window stays in sight, so that each choice can be judged at once. */
export function AppearancePanel({ tweaks, setTweak, onSwitchClassic, onMore, onClose }: AppearancePanelProps) {
  // The function itself is passed, so the stored mode is read once, when the panel opens.
  const [mode, setMode] = useState(readThemeMode);
  return (
    <OverlayLayer kind="modal" label="Appearance" className="tq-tweaks" scrimClassName="tweaks-scrim" onClose={onClose}>
      <header className="dialog-head">
        <span className="mark">
          <Icon icon={Palette} />
        </span>
        <h2 className="grow">Appearance</h2>
        <IconButton icon={X} label="Close" onClick={onClose} />
      </header>
      <div className="tweaks">
        <Choice caption="Theme">
          <Segmented
            label="Theme"
            options={THEMES}
            value={mode}
            onChange={(next) => {
              // Both calls are needed: the state moves the mark in the control, and the call after
              // it changes the look.
              setMode(next);
              applyThemeMode(next);
            }}
          />
        </Choice>
        <Choice caption="Accent">
          <AccentSwatches tweaks={tweaks} onChange={(accent) => setTweak("accent", accent)} />
        </Choice>
        <Choice caption="Density">
          <Segmented
            label="Density"
            options={DENSITIES}
            value={tweaks.density}
            onChange={(density) => setTweak("density", density)}
          />
        </Choice>
        <Choice caption="Corners">
          <Segmented
            label="Corners"
            options={CORNERS}
            value={tweaks.radius}
            onChange={(radius) => setTweak("radius", radius)}
          />
        </Choice>
        <Choice caption="Font">
          <Select
            aria-label="Font"
            fit
            options={FONTS}
            value={tweaks.font}
            onChange={(font) => setTweak("font", font)}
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
    </OverlayLayer>
  );
}

/**
 * The heading isn't tied to the control inside it, which is why each control brings a label of its
 * own.
 */
const Choice = ({ caption, children }: { caption: string; children: ReactNode }) => (
  <div className="tweak">
    <h3 className="meta">{caption}</h3>
    {children}
  </div>
);

function AccentSwatches({ tweaks, onChange }: { tweaks: NewLookTweaks; onChange: (accent: Accent) => void }) {
  // The accents left by the colour-safe setting become a group of radio buttons. Each gets its
  // colour and the ink for its check mark as CSS variables: "amber" is in the list of light
  // accents and gets `--ink-dark`, one outside that list gets `--ink-light`. Each swatch holds the
  // check icon, and `aria-checked` tells which is chosen.
  return (
    <span className="swatches" role="radiogroup" aria-label="Accent">
      {filterAccentsForColorSafe(ACCENTS, tweaks.colorSafe).map((accent) => (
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
            "--of": `var(--${accent})`,
            "--ink": `var(--ink-${LIGHT_ACCENTS.includes(accent) ? "dark" : "light"})`,
          }}
          onClick={() => onChange(accent)}
        >
          <Icon icon={Check} size="sm" />
        </button>
      ))}
    </span>
  );
}
