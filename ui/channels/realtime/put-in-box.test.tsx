/*
 * Checks that texts given back one after another reach the message box in order, whether its
 * composer is mounted or opened only afterwards.
 */
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { expect, it } from "vitest";
import { MessageComposer } from "../composer";
import { setChannelOnScreen } from "./channel-on-screen";
import { putInBox } from "./put-in-box";

it.each(["open", "closed"])("gives back each short text to a box that has its letters and is %s", async (state) => {
  const slug = `box-${state}`;
  const open = () =>
    render(
      <MessageComposer
        onSend={async () => []}
        onTyping={() => {}}
        connected
        agentMembers={[]}
        mentionableMembers={[]}
        channels={[]}
        draftKey={slug}
        skin="new"
      />,
    );
  const box = () => screen.getByRole<HTMLTextAreaElement>("textbox");
  const page = open();
  fireEvent.change(box(), { target: { value: "I know" } });
  // Being on screen makes `putInBox` try the queue first; otherwise it writes straight into the
  // draft.
  if (state === "open") setChannelOnScreen(slug);
  else page.unmount();
  // All come back while an input method builds a word.
  if (state === "open") fireEvent.compositionStart(box());
  for (const text of ["no", "ok", "ok"]) putInBox(slug, "It was deleted.", text);
  if (state === "open") fireEvent.compositionEnd(box());
  else open();
  await waitFor(() => expect(box().value).toBe("I know no ok ok"));
});
