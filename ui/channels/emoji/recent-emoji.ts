import { localStore } from "@core";

export const RECENT_EMOJI_KEY = "qor.composer.emoji.recent";
export const RECENT_EMOJI_LIMIT = 8;

/** What was picked last, newest first; all pickers share it. */
export function loadRecentEmoji(): string[] {
  try {
    const stored: unknown = JSON.parse(localStore.get(RECENT_EMOJI_KEY) ?? "[]");
    if (!Array.isArray(stored)) return [];
    return stored.filter((emoji): emoji is string => typeof emoji === "string").slice(0, RECENT_EMOJI_LIMIT);
  } catch {
    return [];
  }
}

export const pushRecentEmoji = (recent: readonly string[], emoji: string, limit = RECENT_EMOJI_LIMIT): string[] =>
  [emoji, ...recent.filter((other) => other !== emoji)].slice(0, limit);

export const saveRecentEmoji = (recent: readonly string[]): void =>
  void localStore.set(RECENT_EMOJI_KEY, JSON.stringify(recent));
