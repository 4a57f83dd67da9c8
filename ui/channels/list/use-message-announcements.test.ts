/*
 * Checks the announcement hook on a fake clock, with a subscription that notes each text in `said`
 * behind its politeness. `listen` mounts the hook and gives back a function that renders it again
 * with another list, so a test plays the arrival of messages step by step.
 */
import { subscribeAnnouncements } from "@core";
import { renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ChannelMessage } from "../record";
import { sampleMessage } from "../record/testing/sample-message";
import { useMessageAnnouncements } from "./use-message-announcements";

const message = (id: string, fields: Partial<ChannelMessage> = {}) => sampleMessage(id, { authorId: "u2", ...fields });

const said: string[] = [];
let unsubscribe: () => void;
beforeEach(() => {
  vi.useFakeTimers();
  said.length = 0;
  unsubscribe = subscribeAnnouncements(({ message: text, politeness }) => said.push(`${politeness}: ${text}`));
});
afterEach(() => {
  vi.useRealTimers();
  unsubscribe();
});

function listen(first: ChannelMessage[], hasHistory = true) {
  const view = renderHook(
    ({ messages, hasHistory }) => useMessageAnnouncements(true, "general", messages, "me", hasHistory),
    { initialProps: { messages: first, hasHistory } },
  );
  return (messages: ChannelMessage[], hasHistory = true) => view.rerender({ messages, hasHistory });
}

it("gathers what others write, and counts neither the history nor the user's own", () => {
  const all = [message("old")];
  const show = listen(all);
  for (const id of ["a", "b", "c"]) {
    all.push(message(id), message(`own ${id}`, { authorId: "me" }));
    // A new array each time: the hook's effects depend on the list's identity and would not run
    // again for the same one.
    show([...all]);
    vi.advanceTimersByTime(400);
  }
  // Three rounds of 400 ms make 1,200. The timer began with the first message and is not pushed
  // back, so it fires 300 ms later, at 1,500.
  expect(said).toEqual([]);
  vi.advanceTimersByTime(300);
  expect(said).toEqual(["polite: 3 new messages"]);
  show([...all, message("d")]);
  vi.advanceTimersByTime(1_500);
  expect(said.at(-1)).toBe("polite: 1 new message");
});

it("does not take a history for news that could not be loaded at first", () => {
  const show = listen([], false);
  show([message("old")], false);
  // The first render with a history: "old" becomes the mark to count from.
  show([message("old")]);
  vi.advanceTimersByTime(1_500);
  expect(said).toEqual([]);
});

it("says at once, and once, what could not be sent", () => {
  const failed = ["1", "2"].map((id) => message(`_opt_${id}`, { authorId: "me", sendStatus: "failed" }));
  const show = listen([]);
  show(failed.slice(0, 1));
  // The first id is remembered, so this render speaks of the second alone.
  show([...failed]);
  expect(said).toEqual(Array(2).fill("assertive: Message failed to send. Retry is available."));
});
