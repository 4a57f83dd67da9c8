/*
 * Tests the home feed from raw answers to the screen. The first three tests call the parsers
 * directly with broken, repeated and oversized input. The last one renders the feed with a fake
 * clock and a scripted fetcher to follow its polling.
 */
import { act, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { parseDutyReport } from "./duty-report";
import { HomeConversationFeed } from "./home-conversation-feed";
import { parseHomeConversationEvents } from "./home-events";
import { parseReportLink } from "./report-link";

// The polling test installs fake timers; without this they would stay on for whatever test runs
// next, also after a failure.
afterEach(() => {
  vi.useRealTimers();
});

const base = { conversation_id: "c1", created_at: "2026-03-05T15:07:00Z" };
/**
 * `more` is spread last, so a test can override any default, the conversation id included.
 */
const run = (id: string, more: object = {}) => ({ ...base, id, kind: "scheduler_run", status: "succeeded", ...more });

test("only what belongs to the conversation and is whole becomes an event, oldest first", () => {
  // "b" and both "a" share one moment and arrive newest first, so "a" must come out before "b".
  // "other" belongs elsewhere, "odd" has an unknown status, and "r" lacks its items.
  const answer = {
    conversation_id: "c1",
    events: [
      run("late", { created_at: "2026-03-06T00:00:00Z" }),
      run("b", { status: "failed", summary: "no", error: "Broke\u202e off" }),
      run("a", { trigger: "Manual", summary: "x".repeat(300), error: "no" }),
      run("a", { status: "waiting" }),
      run("other", { conversation_id: "c2" }),
      run("odd", { status: "running" }),
      { ...base, id: "r", kind: "duty_report", since: base.created_at, until: base.created_at },
    ],
  };
  const events = parseHomeConversationEvents(answer)?.events ?? [];
  expect(events.map(({ id }) => id)).toEqual(["a", "b", "late"]);
  // "Manual" with a capital is not "manual". The 300 letters are cut to 279 plus the ellipsis, 280
  // in all.
  expect(events[0]).toMatchObject({ trigger: "schedule", summary: `${"x".repeat(279)}…`, error: null });
  expect(events[1]).toMatchObject({ summary: null, error: "Broke off" });
  expect(parseHomeConversationEvents({ conversation_id: null })).toEqual({ conversationId: null, events: [] });
  expect(parseHomeConversationEvents({ conversation_id: "a b", events: [] })).toBeNull();
});

test.each([
  ["qor://run/trc_1", { type: "run", id: "trc_1" }],
  ["qor://channel/frost/thread/m1", { type: "channel", slug: "frost" }],
  ["qor://agent/almanac", { type: "agent", slug: "almanac", conversationId: null }],
  ["qor://run/trc_1?x=1", null],
  ["https://example.com", null],
])("%s leads to %j", (link, expected) => {
  expect(parseReportLink(link)).toEqual(expected);
});

test("a report reads 60 items, and each once", () => {
  const item = (id: number) => ({ id: `i${id}`, kind: "failed_run", occurred_at: base.created_at });
  // 62 entries, with id 0 twice at the start. The first 60 hold ids 0, 0 and 1 to 58, which makes
  // 59 different ones.
  const items = [item(0), ...Array.from({ length: 61 }, (_, id) => item(id))];
  const report = parseDutyReport({ since: base.created_at, until: base.created_at, items, counts: { failed: 2.9 } });
  expect(report?.items).toHaveLength(59);
  expect(report?.counts).toEqual({ failed: 2, waiting: 0, completed: 0 });
});

test("a run that waits is asked for again, also after an answer that failed", async () => {
  vi.useFakeTimers();
  const waiting = () => Response.json({ conversation_id: "c1", events: [run("a", { status: "waiting" })] });
  const answers = [waiting, () => new Response("", { status: 500 }), waiting];
  // Each call takes the next scripted answer; once they run out, it keeps failing.
  const fetcher = async () => answers.shift()?.() ?? new Response("", { status: 500 });
  render(<HomeConversationFeed agent="almanac" conversationId="c1" fetcher={fetcher} />);
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  // Lets the first answer arrive without reaching the refresh interval.
  await pass(0);
  expect(screen.getByText("Needs approval")).toBeTruthy();
  // The failed answer empties the list but leaves the waiting mark set, so the interval goes on
  // and the third answer is asked for.
  await pass(30_000);
  expect(screen.queryByText("Needs approval")).toBeNull();
  await pass(30_000);
  expect(screen.getByText("Needs approval")).toBeTruthy();
});
