/*
 * Lays out the look settings as preference rows for the full dialog. The `look` props go on whole
 * to the accent, density and corners choices, which change the settings themselves; the font is
 * wired here, and `ThemeChoice` takes no props at all.
 */
import type { LookFont } from "@core";
import { AccentChoice, CornersChoice, DensityChoice, type LookChoiceProps, ThemeChoice } from "./look-choices";
import { PreferenceRow, PreferenceSelect } from "./preference-controls";

interface FontOption {
  value: LookFont;
  label: string;
  /** Offered only to those who have it. */
  rare?: boolean;
}

/**
 * The rare fonts are listed for a user whose current font is that one, so the select can show its
 * value. With "geist" set there are four options; after a change to "inter" three remain, and
 * Geist can no longer be picked here.
 */
const FONTS: readonly FontOption[] = [
  { value: "lato", label: "Lato (default)" },
  { value: "inter", label: "Inter" },
  { value: "system", label: "System" },
  { value: "geist", label: "Geist", rare: true },
  { value: "plex", label: "IBM Plex Sans", rare: true },
];

export function AppearancePane(look: LookChoiceProps) {
  const { tweaks, setTweak } = look;
  return (
    <>
      <PreferenceRow label="Theme" hint="Light, dark, or follow your system.">
        <ThemeChoice />
      </PreferenceRow>
      <PreferenceRow
        label="Accent colour"
        hint={tweaks.colorSafe ? "Blue or amber (colour-blind-safe accents are on)." : "One accent at a time."}
      >
        <AccentChoice label="Accent colour" {...look} />
      </PreferenceRow>
      <PreferenceRow label="Density" hint="Space between messages.">
        <DensityChoice {...look} />
      </PreferenceRow>
      <PreferenceRow label="Corners">
        <CornersChoice {...look} />
      </PreferenceRow>
      <PreferenceRow label="Font">
        <PreferenceSelect
          label="Font"
          options={FONTS.filter(({ value, rare }) => !rare || value === tweaks.font)}
          value={tweaks.font}
          onChange={(font) => setTweak("font", font)}
        />
      </PreferenceRow>
    </>
  );
}
