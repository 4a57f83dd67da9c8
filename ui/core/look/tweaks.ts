import { isRecord } from "@shared/is-record";
import type { CSSProperties } from "react";
import { type ChatPrefs, DEFAULT_CHAT_PREFS, type FontScale, normaliseChatPrefs } from "./message-display";

/** Swatches of the accents, in the order in which they are offered; the style sheet derives the rest from them. */
export const ACCENT_COLORS = {
  blue: "#3f6bf0",
  green: "#2fa37a",
  violet: "#7a5ae0",
  rose: "#e0617a",
  amber: "#ef9a3d",
} as const;

export const DENSITY_PADDING = { compact: "5px", comfy: "10px", roomy: "15px" } as const;

export const CORNER_RADII = {
  sharp: { radius: "5px", small: "4px" },
  soft: { radius: "10px", small: "7px" },
  round: { radius: "14px", small: "10px" },
} as const;

export const FONT_STACKS = {
  lato: '"Lato", "Segoe UI", system-ui, -apple-system, Arial, sans-serif',
  inter: '"Inter", system-ui, -apple-system, "Segoe UI", sans-serif',
  system: 'system-ui, -apple-system, "Segoe UI", Roboto, sans-serif',
  geist: '"Geist", "Inter", system-ui, sans-serif',
  plex: '"IBM Plex Sans", "Inter", system-ui, sans-serif',
} as const;

/** Sizes in px at 100 %. */
export const FONT_SCALE_BASES = {
  "--fs-body": 15,
  "--lh-body": 22,
  "--fs-meta": 12,
  "--lh-meta": 18,
  "--fs-ui": 13,
  "--lh-ui": 18,
} as const;

export type Accent = keyof typeof ACCENT_COLORS;
export type Density = keyof typeof DENSITY_PADDING;
export type CornerRadius = keyof typeof CORNER_RADII;
export type LookFont = keyof typeof FONT_STACKS;

/** What a user has chosen about the new look on this computer. */
export interface NewLookTweaks extends ChatPrefs {
  accent: Accent;
  density: Density;
  radius: CornerRadius;
  font: LookFont;
}

export const NEW_LOOK_TWEAKS_DEFAULTS: NewLookTweaks = {
  accent: "blue",
  density: "comfy",
  radius: "soft",
  font: "lato",
  ...DEFAULT_CHAT_PREFS,
};

/** The version of the stored form. Before it, a font was stored that nobody had chosen. */
export const TWEAKS_VERSION = 2;

function parseRecord(text: string | null): Record<string, unknown> | null {
  try {
    const stored: unknown = JSON.parse(text ?? "{}");
    return isRecord(stored) ? stored : null;
  } catch {
    return null;
  }
}

/** A stored value where the table knows it, else the default: the store may be another version's. */
function known<K extends string>(table: Record<K, unknown>, value: unknown, fallback: K): K {
  const keys = Object.keys(table) as K[];
  return keys.find((key) => key === value) ?? fallback;
}

/** Reads the stored form. Keys that it does not know stay in the record, to be written back. */
export function parseNewLookTweaks(text: string | null): NewLookTweaks {
  const stored = parseRecord(text);
  if (!stored) return { ...NEW_LOOK_TWEAKS_DEFAULTS };
  const { v = 1, fontChosen, ...rest } = stored;
  const defaults = NEW_LOOK_TWEAKS_DEFAULTS;
  const keepsFont = fontChosen === true && typeof v === "number" && v >= TWEAKS_VERSION;
  const tweaks: NewLookTweaks = {
    ...rest,
    accent: known(ACCENT_COLORS, rest["accent"], defaults.accent),
    density: known(DENSITY_PADDING, rest["density"], defaults.density),
    radius: known(CORNER_RADII, rest["radius"], defaults.radius),
    font: keepsFont ? known(FONT_STACKS, rest["font"], defaults.font) : defaults.font,
    ...normaliseChatPrefs(rest),
  };
  return tweaks.colorSafe ? { ...tweaks, accent: accentForColorSafe(tweaks.accent) } : tweaks;
}

/** The record after one choice. Colour-safe takes the accent along; switching it off leaves the accent as it is. */
export function withTweak<K extends keyof NewLookTweaks>(
  tweaks: NewLookTweaks,
  key: K,
  value: NewLookTweaks[K],
): NewLookTweaks {
  const changed = { ...tweaks, [key]: value };
  return key === "colorSafe" && value === true ? { ...changed, accent: accentForColorSafe(tweaks.accent) } : changed;
}

/** The stored form. A font is written only when somebody has ever chosen one. */
export function serialiseNewLookTweaks(tweaks: NewLookTweaks, fontChosen: boolean): string {
  const { font, ...rest } = tweaks;
  return JSON.stringify({ ...rest, ...(fontChosen && { font }), fontChosen, v: TWEAKS_VERSION });
}

export const isFontChosen = (text: string | null) => parseRecord(text)?.["fontChosen"] === true;

const COLOR_SAFE: Partial<Record<string, Accent>> = { blue: "blue", amber: "amber", rose: "amber" };

/** The safe accent nearest to one. */
export const accentForColorSafe = (accent: string): Accent => COLOR_SAFE[accent] ?? "blue";

export const isColorSafeAccent = (accent: string) => accent === "blue" || accent === "amber";

export const filterAccentsForColorSafe = <A extends string>(accents: readonly A[], colorSafe: boolean): readonly A[] =>
  colorSafe ? accents.filter(isColorSafeAccent) : accents;

/** The `data-accent` of a screen's root element. Blue is the style sheet's base and has none. */
export const accentAttribute = ({ accent }: Pick<NewLookTweaks, "accent">) => (accent === "blue" ? undefined : accent);

export function fontScaleVariables(scale: FontScale): CSSProperties {
  if (scale === 100) return {};
  return Object.fromEntries(
    Object.entries(FONT_SCALE_BASES).map(([variable, size]) => [variable, `${(size * scale) / 100}px`]),
  );
}

/** The inline style of a screen's root element. */
export function tweakCssVariables(tweaks: NewLookTweaks): CSSProperties {
  const corners = CORNER_RADII[tweaks.radius];
  return {
    "--msg-py": DENSITY_PADDING[tweaks.density],
    "--radius": corners.radius,
    "--radius-sm": corners.small,
    "--font": `"Emoji", ${FONT_STACKS[tweaks.font]}`,
    ...fontScaleVariables(tweaks.fontScale),
  };
}
