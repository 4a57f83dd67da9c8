/*
 * Checks the wording of the two search questions and the order in which a question reaches a new
 * conversation. The staged text is read from session storage and the opened place through a
 * mounted taker. Fake timers let the test look before and after the wait.
 */
import { takePlace, usePlaceTaker } from "@core";
import { renderHook } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { buildInChannelAskPrompt, buildSearchAskPrompt, handQuestionToAgent } from ".";

it("asks about eight results at most, and cuts a long query", () => {
  const result = { author_name: "Ines", author_type: "user", content: "frost", created_at: "", parent_id: null };
  const results = Array.from({ length: 12 }, (_, index) => ({ ...result, id: `cmsg_${index}` }));
  // The 12 results exceed the limit of 8 and the 250 characters that of 200, so both cuts show in
  // one text.
  const question = buildInChannelAskPrompt({ query: "q".repeat(250), slug: "lab", results });
  expect(question).toContain(`I searched for "${"q".repeat(200)}..." in #lab.`);
  expect(question.match(/^- message: cmsg_\d+ by Ines: frost$/gm)).toHaveLength(8);
  expect(buildSearchAskPrompt({ query: "ice", snippets: [] })).toBe('I searched for "ice".\n\nMy question: ');
});

it("brings the question to the new conversation, not to a chat that is open with the same agent", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const staged = () => JSON.parse(sessionStorage.getItem("qor:chatPrefill:almanac") ?? "{}").text;
  const opened: unknown[] = [];
  const chat = renderHook(() => usePlaceTaker("conversation", ({ slug }) => void opened.push([slug, staged()])));
  expect(handQuestionToAgent("almanac", "Why?")).toBe(true);
  // The taker runs at once, while nothing is staged yet: a chat already open with this agent would
  // otherwise pick the question up.
  expect(opened).toEqual([["almanac", undefined]]);
  vi.runAllTimers();
  expect(staged()).toBe("Why?");

  // With no taker mounted the text is staged straight away, so no timer has to run, and the place
  // waits until it is taken.
  chat.unmount();
  handQuestionToAgent("almanac", "And now?");
  expect([opened.length, staged()]).toEqual([1, "And now?"]);
  expect(takePlace("conversation")?.conversationId).toMatch(/^lib-[a-z0-9]+-[a-z0-9]+$/);
});
