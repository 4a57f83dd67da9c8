/*
 * Checks the plan card from outside: first which messages get a label at all, then one card
 * through opening, polling, closing and reopening. The loader is a mock and the clock is fake, so
 * minutes of polling pass at once. The second test runs in strict order, since its call counts add
 * up from step to step.
 */
import { act, render, screen, within } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { parseRunRecord } from "../../agents";
import type { AuthorType } from "../record";
import { sampleMessage } from "../record/testing/sample-message";
import { RunPlanCard } from "./run-plan-card";
import { RUN_PLAN_MAX_POLLS, RUN_PLAN_POLL_MS } from "./use-run";

// Polls are timed, so the fake clock has to be in place before a card is rendered.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const messageOf = (metadata: object, authorType: AuthorType = "agent") =>
  sampleMessage("cmsg_1", { authorType, createdAt: "2026-03-05T22:00:00Z", metadata: { ...metadata } });
const label = () => screen.queryByTestId("run-plan-label")?.textContent ?? null;
/**
 * The card's first button is the one that opens and closes it; phase buttons come after it, and
 * "Open run" is a link.
 */
const toggle = () => act(async () => within(screen.getByTestId("run-plan-card")).getAllByRole("button")[0]?.click());
const wait = () => act(() => vi.advanceTimersByTimeAsync(RUN_PLAN_POLL_MS));

// A count above the cap is cut to 100000. Zero, fractions, numeric text, an id with a slash and a
// user's message give no card.
it.each([
  [{ trace_id: "t", tool_calls: 1 }, "agent", "Plan · 1 step"],
  [{ trace_id: "t", tool_calls: 1e9 }, "agent", "Plan · 100000 steps"],
  [{ trace_id: "t", tool_calls: 0 }, "agent", null],
  [{ trace_id: "t", tool_calls: 2.5 }, "agent", null],
  [{ trace_id: "t", tool_calls: "3" }, "agent", null],
  [{ trace_id: "a/b", tool_calls: 3 }, "agent", null],
  [{ trace_id: "t", tool_calls: 3 }, "user", null],
] as const)("labels a message with %j of an %s %j", (metadata, authorType, text) => {
  render(<RunPlanCard message={messageOf(metadata, authorType)} load={vi.fn()} />);
  expect(label()).toBe(text);
});

/**
 * The bad parts are deliberate: a repeated and a malformed step id, an unknown phase, a null phase
 * and a control character in a tool name.
 */
const answer = {
  run: {
    id: "t",
    status: "running",
    plan: [{ title: "Back up", status: "done", duration_ms: 8400 }],
    phases: [{ phase: "planning", step_ids: ["s1", "s1", "x y"], step_count: 2 }, { phase: "?", step_count: 3 }, null],
    steps: [{ id: "s1", tool_name: "load\u0007_table", status: "success" }],
  },
};

it("loads when opened, follows the run and keeps the last good record", async () => {
  const run = parseRunRecord(answer);
  // The first call succeeds and later ones fail, which shows whether a failed refresh wipes the
  // run.
  const load = vi.fn(async () => (load.mock.calls.length === 1 && run ? { run } : { note: "Run unavailable (500)." }));
  render(<RunPlanCard message={messageOf({ trace_id: "t", tool_calls: 7 })} load={load} />);
  expect(load).not.toHaveBeenCalled();
  await toggle();
  // The phases' own counts, 2 + 3 = 5, replace the 7 tool calls of the message.
  expect(label()).toBe("Plan · 5 steps · 2 phases");
  expect(screen.getByText("Done · 8.4 s")).toBeTruthy();
  await act(async () => screen.getByRole("button", { name: "Planning" }).click());
  expect(screen.getByText("load_table")).toBeTruthy();

  await wait();
  expect(load).toHaveBeenCalledTimes(2);
  expect(screen.queryByTestId("run-plan-note")).toBeNull();
  // Closed, the card must not poll, so the count stays at 2.
  await toggle();
  await wait();
  expect(load).toHaveBeenCalledTimes(2);
  await toggle();
  // Twice as many waits as polls allowed: the total stops at the opening load plus 24 polls, the
  // one before closing included.
  for (let polls = 0; polls < 2 * RUN_PLAN_MAX_POLLS; polls++) await wait();
  expect(load).toHaveBeenCalledTimes(1 + RUN_PLAN_MAX_POLLS);
});
