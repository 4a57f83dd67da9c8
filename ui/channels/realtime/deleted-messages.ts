import { localStore, userStorage } from "@core";
import { openComposerDraft } from "../composer/composer-draft";
import {
  clearDraft,
  DRAFT_KEY_PREFIX,
  draftsWithPictures,
  editName,
  keepUnsentText,
  notifyDraftsChanged,
  threadDraftKey,
  unsentEdits,
  unsentText,
} from "../drafts";
import { allDrafts } from "./half-written";
import { isMessageGone } from "./lost-replies";
import { putInBox } from "./put-in-box";

/**
 * Somebody has deleted a message while this user was changing or answering it: what they wrote goes to the box of its
 * channel.
 */
export function giveBackWords(slug: string, id: string): void {
  const thread = threadDraftKey(slug, id);
  const change = unsentText(editName(slug, id));
  const reply = localStore.get(DRAFT_KEY_PREFIX + thread);
  const text = [change, reply].filter(Boolean).join("\n\n");
  const mayHavePictures = draftsWithPictures().includes(thread);
  if (!text && !mayHavePictures) return;
  keepUnsentText(editName(slug, id), null);
  clearDraft(userStorage(), thread);
  notifyDraftsChanged();
  const why = `The message that you were ${change ? "changing" : "answering"} was deleted.`;
  if (text) putInBox(slug, why, text);
  void openComposerDraft(thread)
    .takeImages()
    .then((images) => {
      if (images.length === 0) return;
      openComposerDraft(slug).changeImages((all) => [...all, ...images]);
      if (!text) putInBox(slug, why, "");
    });
}

/** The same for what was deleted while the user was away. The engine is asked only for messages that are not there. */
export async function giveBackMissedWords(slug: string, there: readonly { id: string }[]): Promise<void> {
  const changed = unsentEdits(slug).map((name) => name.slice(editName(slug, "").length));
  const answered = allDrafts().flatMap(({ target }) =>
    target.kind === "thread" && target.slug === slug ? [target.rootId] : [],
  );
  for (const id of new Set([...changed, ...answered])) {
    if (!there.some((message) => message.id === id) && (await isMessageGone(slug, id))) giveBackWords(slug, id);
  }
}
