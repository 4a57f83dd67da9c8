import { openPlace, showToast } from "@core";
import { openComposerDraft } from "../composer/composer-draft";
import { addToDraft, queueChannelDraft, returnedKey, takeChannelDraft } from "../drafts";
import { channelOnScreen } from "./channel-on-screen";

export function addToBox(slug: string, text: string): void {
  const draft = openComposerDraft(slug);
  draft.refresh();
  draft.setText(addToDraft(draft.content.getState().text, text), "new");
}

/** Gives its author back what can't be said where it was written: into the message box of the channel. */
export function putInBox(slug: string, why: string, text: string, pictures: readonly File[] = []): void {
  const isOnScreen = channelOnScreen() === slug;
  openComposerDraft(slug).attach(pictures);
  const key = returnedKey(slug);
  const returned = addToDraft(takeChannelDraft(key) ?? "", text);
  // An open box takes it between two words of an input method, not within one.
  if (!isOnScreen || !queueChannelDraft(key, returned)) addToBox(slug, returned);
  const show = { label: "Show", run: () => openPlace({ kind: "channel", slug }) };
  showToast(`${why} Your ${text ? "text" : "picture"} is in the message box.`, isOnScreen ? {} : { action: show });
}
