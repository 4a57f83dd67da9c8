import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { buildInChannelAskPrompt, buildSearchAskPrompt, handQuestionToAgent } from ".";

it("asks about eight results at most, and cuts a long query", () => {
  const result = { author_name: "Ines", author_type: "user", content: "frost", created_at: "", parent_id: null };
  const results = Array.from({ length: 12 }, (_, index) => ({ ...result, id: `cmsg_${index}` }));
  const question = buildInChannelAskPrompt({ query: "q".repeat(250), slug: "lab", results });
  expect(question).toContain(`I searched for "${"q".repeat(200)}..." in #lab.`);
  expect(question.match(/^- message: cmsg_\d+ by Ines: frost$/gm)).toHaveLength(8);
  expect(buildSearchAskPrompt({ query: "ice", snippets: [] })).toBe('I searched for "ice".\n\nMy question: ');
});

const stagedText = () => JSON.parse(sessionStorage.getItem("qor:chatPrefill:almanac") ?? "{}").text;

const opened: unknown[] = [];
const onOpen = (event: Event) => event instanceof CustomEvent && opened.push([event.detail.slug, stagedText()]);
beforeEach(() => {
  vi.useFakeTimers();
  opened.length = 0;
  window.addEventListener("qor:navigate-agent-conversation", onOpen);
});
afterEach(() => {
  window.removeEventListener("qor:navigate-agent-conversation", onOpen);
  document.body.innerHTML = "";
  vi.useRealTimers();
});

it("opens the conversation before it leaves the question, where the chat is on screen", () => {
  document.body.innerHTML = `<div class="shell"></div>`;
  const navigate = vi.fn();
  expect(handQuestionToAgent("almanac", "Why?", navigate)).toBe(true);
  expect(opened).toEqual([["almanac", undefined]]);
  vi.runAllTimers();
  expect(stagedText()).toBe("Why?");
  expect(navigate).not.toHaveBeenCalled();
});

it("leaves word for the chat where another page is on screen", () => {
  const navigate = vi.fn();
  expect(handQuestionToAgent("almanac", "Why?", navigate)).toBe(true);
  expect(navigate).toHaveBeenCalledWith("/chat");
  expect(sessionStorage.getItem("qor:pendingAgentConv")).toMatch(/^lib-[a-z0-9]+-[a-z0-9]+$/);
  expect([opened, stagedText()]).toEqual([[], "Why?"]);
});

it("waits for the chat that takes the place of a page, but not for ever", () => {
  handQuestionToAgent("almanac", "Why?", () => {}, { viaRoute: true });
  vi.advanceTimersByTime(1000);
  document.body.innerHTML = `<div class="shell"></div>`;
  vi.advanceTimersByTime(1100);
  expect([opened.length, stagedText()]).toEqual([1, "Why?"]);

  document.body.innerHTML = "";
  handQuestionToAgent("almanac", "And now?", () => {}, { viaRoute: true });
  vi.advanceTimersByTime(16_000);
  document.body.innerHTML = `<div class="shell"></div>`;
  vi.advanceTimersByTime(5000);
  expect(opened).toHaveLength(1);
});
