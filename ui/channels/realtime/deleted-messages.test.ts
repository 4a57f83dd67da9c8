/*
 * Checks that the picture of an answer to a deleted message moves to the channel's draft, with or
 * without text.
 */
import { waitFor } from "@testing-library/react";
import { expect, it } from "vitest";
import { openComposerDraft } from "../composer/composer-draft";
import { threadDraftKey } from "../drafts";
import { giveBackWords } from "./deleted-messages";

it.each(["", "Look at this"])("puts the picture of an answer (%j) into the box of its channel", async (text) => {
  // Lengths 0 and 12 give each case its own slug, so their drafts stay apart.
  const slug = `pictures-${text.length}`;
  const file = new File(["…"], "mast.png", { type: "image/png" });
  const answer = openComposerDraft(threadDraftKey(slug, "m1"));
  answer.setText(text, "new");
  answer.changeImages(() => [{ file, preview: "data:image/png;base64,AAAA", width: 4, height: 3 }]);
  // It is told of each frame that the message had, and once more for what was missed.
  for (let time = 0; time < 3; time++) giveBackWords(slug, "m1");
  // The pictures move in a promise that isn't returned, hence the polling; a second copy would
  // fail the match.
  await waitFor(async () => expect(await openComposerDraft(slug).allImages()).toMatchObject([{ width: 4 }]));
  expect(openComposerDraft(slug).content.getState().text).toBe(text);
});
