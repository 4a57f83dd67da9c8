import { localStore } from "@core";

export const EMOJI_SKIN_KEY = "qor.emoji.skin";

export const SKIN_TONES = [
  { id: 0, label: "Default skin tone", modifier: "" },
  { id: 1, label: "Light skin tone", modifier: "\u{1F3FB}" },
  { id: 2, label: "Medium-light skin tone", modifier: "\u{1F3FC}" },
  { id: 3, label: "Medium skin tone", modifier: "\u{1F3FD}" },
  { id: 4, label: "Medium-dark skin tone", modifier: "\u{1F3FE}" },
  { id: 5, label: "Dark skin tone", modifier: "\u{1F3FF}" },
] as const;

export const TONEABLE_EMOJI: ReadonlySet<string> = new Set("👍👎🙌👏🙏💪👌🤙✊👊🤞🫶👋🤷");

export const stripSkinTone = (emoji: string): string => emoji.replace(/[\u{1F3FB}-\u{1F3FF}]/gu, "");

/** The emoji in another tone, where it has any. */
export function applySkinTone(emoji: string, tone: number): string {
  const plain = stripSkinTone(emoji);
  return TONEABLE_EMOJI.has(plain) ? plain + (SKIN_TONES[tone]?.modifier ?? "") : emoji;
}

export const loadSkinTone = (): number =>
  SKIN_TONES.find(({ id }) => String(id) === localStore.get(EMOJI_SKIN_KEY)?.trim())?.id ?? 0;

export const saveSkinTone = (id: number): void => void localStore.set(EMOJI_SKIN_KEY, String(id));
