import { localStore, userStorage } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import {
  clearDraft,
  DRAFT_KEY_PREFIX,
  editName,
  keepUnsentText,
  notifyDraftsChanged,
  threadDraftKey,
  unsentText,
} from "../drafts";
import { putInBox } from "./put-in-box";

/**
 * Somebody has deleted a message while this user was changing or answering it: what they wrote goes to the box of its
 * channel.
 */
export function giveBackWords({ slug, messageId }: ChannelEvent): void {
  const id = String(messageId);
  const thread = threadDraftKey(slug, id);
  const change = unsentText(editName(slug, id));
  const reply = localStore.get(DRAFT_KEY_PREFIX + thread);
  const text = [change, reply].filter(Boolean).join("\n\n");
  if (!text) return;
  keepUnsentText(editName(slug, id), null);
  clearDraft(userStorage(), thread);
  notifyDraftsChanged();
  const did = change ? "changing" : "answering";
  putInBox(slug, `The message that you were ${did} was deleted.`, text);
}
