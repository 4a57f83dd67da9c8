import { readStoredTexts, writeStoredJson } from "@core";

export const RECENT_EMOJI_KEY = "qor.composer.emoji.recent";
export const RECENT_EMOJI_LIMIT = 8;

/** What was picked last, newest first; all pickers share it. */
export const loadRecentEmoji = (): string[] => readStoredTexts(RECENT_EMOJI_KEY).slice(0, RECENT_EMOJI_LIMIT);

export const pushRecentEmoji = (recent: readonly string[], emoji: string, limit = RECENT_EMOJI_LIMIT): string[] =>
  [emoji, ...recent.filter((other) => other !== emoji)].slice(0, limit);

export const saveRecentEmoji = (recent: readonly string[]): void => void writeStoredJson(RECENT_EMOJI_KEY, recent);
