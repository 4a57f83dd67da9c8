import type { TextStorage } from "@core";
import { DRAFT_KEY_PREFIX, draftPictureName } from "@shared/draft-names";
import { type DraftTarget, parseDraftKey } from "./draft-key";

export { DRAFT_KEY_PREFIX, draftPictureName };

export const DRAFT_TIME_KEY_PREFIX = "channel-draft-at:";
/** Tells the window's other screens that a draft was saved or cleared. */
export const DRAFTS_CHANGED_EVENT = "qor:drafts-changed";

export interface ChannelDraft {
  key: string;
  target: DraftTarget;
  text: string;
  /** When it was last saved, in milliseconds; the classic look notes no time. */
  at?: number;
}

/** Storage may be full or blocked: then the draft is as it was before. */
function attempt(write: () => void): boolean {
  try {
    write();
    return true;
  } catch {
    return false;
  }
}

/** False when the storage refused. An empty text clears the draft. */
export function saveDraft(storage: TextStorage, key: string, text: string, time = Date.now()): boolean {
  if (!text) return clearDraft(storage, key);
  return attempt(() => {
    storage.setItem(DRAFT_KEY_PREFIX + key, text);
    attempt(() => storage.setItem(DRAFT_TIME_KEY_PREFIX + key, String(time)));
  });
}

export const clearDraft = (storage: TextStorage, key: string): boolean =>
  attempt(() => {
    storage.removeItem(DRAFT_KEY_PREFIX + key);
    storage.removeItem(DRAFT_TIME_KEY_PREFIX + key);
  });

export const notifyDraftsChanged = (): void =>
  void attempt(() => window.dispatchEvent(new Event(DRAFTS_CHANGED_EVENT)));

/** All drafts with words in them, newest first. */
export function listSavedDrafts(storage: TextStorage): ChannelDraft[] {
  const drafts: ChannelDraft[] = [];
  // What was read before a failure still counts.
  attempt(() => {
    for (let index = 0; index < storage.length; index++) {
      const stored = storage.key(index);
      if (!stored?.startsWith(DRAFT_KEY_PREFIX)) continue;
      const key = stored.slice(DRAFT_KEY_PREFIX.length);
      const target = parseDraftKey(key);
      const text = storage.getItem(stored);
      if (!target || !text?.trim()) continue;
      const at = Number(storage.getItem(DRAFT_TIME_KEY_PREFIX + key));
      drafts.push({ key, target, text, at: Number.isFinite(at) && at > 0 ? at : undefined });
    }
  });
  return drafts.sort((a, b) => (b.at ?? 0) - (a.at ?? 0) || a.key.localeCompare(b.key));
}

/** Leaves out drafts for channels that the user does not have. */
export const filterDraftsForChannels = (drafts: readonly ChannelDraft[], slugs: ReadonlySet<string>): ChannelDraft[] =>
  drafts.filter(({ target }) => slugs.has(target.slug));
