import type { Tone } from "@core";

export type BlockTone = "neutral" | "info" | "success" | "warning" | "danger";

const TONES: Record<BlockTone, Tone | null> = {
  neutral: null,
  info: "working",
  success: "ok",
  warning: "attention",
  danger: "danger",
};

/** The class of the look that colours words and icons in a tone. */
export function toneClass(tone: BlockTone): string | null {
  const name = TONES[tone];
  return name && `tone-${name}`;
}
