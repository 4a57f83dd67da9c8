import { localStore, showToast, userStorage } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import {
  clearDraft,
  DRAFT_KEY_PREFIX,
  editName,
  keepUnsentText,
  notifyDraftsChanged,
  queueChannelDraft,
  threadDraftKey,
  unsentText,
} from "../drafts";

/**
 * Somebody has deleted a message while this user was changing or answering it: what they wrote goes to the box of its
 * channel.
 */
export function giveBackWords({ slug, messageId }: ChannelEvent): void {
  const id = String(messageId);
  const thread = threadDraftKey(slug, id);
  const change = unsentText(editName(id));
  const reply = localStore.get(DRAFT_KEY_PREFIX + thread);
  const text = [change, reply].filter(Boolean).join("\n\n");
  if (!text || !queueChannelDraft(slug, text)) return;
  keepUnsentText(editName(id), null);
  clearDraft(userStorage(), thread);
  notifyDraftsChanged();
  const did = change ? "changing" : "answering";
  showToast(`The message that you were ${did} was deleted. Your text is in the message box.`);
}
