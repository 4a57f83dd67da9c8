/*
 * Checks the cards and the details panel by what they show and which actions their buttons call,
 * and the wording of durations on its own. Sessions are built by a small helper and the actions
 * are spies, so no engine is needed.
 */
import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import type { AgentSession } from "../../realtime";
import { AgentSessionCards, SessionDetailsPanel } from ".";
import { formatSessionDuration } from "./session-rules";

/**
 * A session half done, with 1 of 2 steps; fields in more replace the defaults.
 */
const session = (id: string, status: string, more: Partial<AgentSession> = {}): AgentSession => ({
  ...{ id, title: `Work ${id}`, agent_name: "almanac", status, total_steps: 2, completed_steps: 1 },
  ...more,
});
const actions = () => ({ onPause: vi.fn(), onCancel: vi.fn(), onResume: vi.fn() });
const user = userEvent.setup();

// The "odd" row stands for a status without a group: its card is still drawn, since only completed
// and cancelled sessions are left out, but it has no buttons.
it.each([
  ["pending", "pending", ["Pause", "Cancel"]],
  ["running", "Working", ["Pause", "Cancel"]],
  ["waiting_input", "Waiting", ["Pause", "Cancel"]],
  ["paused", "paused", ["Resume"]],
  ["failed", "failed", ["View Details"]],
  ["odd", "odd", []],
])("a session that is %s reads %s and offers %j", async (status, word, buttons) => {
  const done = actions();
  const onOpenPanel = vi.fn();
  const sessions = new Map([["1", session("1", status)]]);
  render(<AgentSessionCards sessions={sessions} agents={[]} onOpenPanel={onOpenPanel} {...done} />);
  expect(screen.getByText(word)).toBeTruthy();
  expect(screen.queryAllByRole("button").map((button) => button.getAttribute("aria-label"))).toEqual(buttons);
  for (const button of screen.queryAllByRole("button")) await user.click(button);
  // Counts the spies that were called exactly once. Each button was clicked once, so the number
  // matches only if every button calls an action of its own; two on the same action would give a
  // spy with two calls.
  const pressed = [...Object.values(done), onOpenPanel].filter(({ mock }) => mock.calls.length === 1);
  expect(pressed).toHaveLength(buttons.length);
});

it("shows what is under way, with what its steps say, and nothing of what is over", async () => {
  // The running step has an error and the failed one a duration, both of which the lines below
  // must leave out.
  const steps = [
    { id: "a", title: "Read", status: "completed", output: "All read", duration_ms: 400 },
    { id: "b", title: "Compare", status: "running", output: "12 of 38", error: "not yet" },
    { id: "c", title: "Tell", status: "failed", error: "Nobody is there", duration_ms: 60_600 },
  ];
  const all = [session("1", "completed"), session("2", "running", { steps }), session("3", "cancelled")];
  const sessions = new Map(all.map((one) => [one.id, one]));
  render(<AgentSessionCards sessions={sessions} agents={[]} onOpenPanel={vi.fn()} {...actions()} />);
  const card = within(screen.getByRole("region", { name: "almanac: Work 2" }));
  expect(card.getAllByRole("listitem").map(({ textContent }) => textContent)).toEqual([
    "Read400ms",
    "Compare12 of 38",
    "TellNobody is there",
  ]);
  // The header adds up all steps, also the time that the failed line doesn't show: 400 and 60,600
  // make 61,000 ms.
  expect(card.getByText("1m 1s")).toBeTruthy();
  await user.click(card.getByRole("button", { name: "Steps" }));
  expect(card.queryByRole("list")).toBeNull();
});

it("tells in its details what came of each step, and cuts a long output", () => {
  // A completed step with an error as well, to show that the panel gives both, with 500 of the 600
  // characters.
  const steps = [{ id: "a", title: "Read", status: "completed", output: "x".repeat(600), error: "One was missing" }];
  // The result must stay hidden, because it is shown only for a completed session.
  const failed = session("1", "failed", { steps, error: "The engine was restarted.", result: "unfinished" });
  render(<SessionDetailsPanel session={failed} onClose={vi.fn()} {...actions()} />);
  expect(screen.getByRole("listitem").textContent).toBe(`Step 1: Read${"x".repeat(500)}One was missing`);
  expect(screen.getByText("The engine was restarted.")).toBeTruthy();
  expect(screen.queryByText("unfinished")).toBeNull();
  expect(screen.queryByRole("button", { name: "Pause" })).toBeNull();
});

// Seconds are cut off, not rounded, so 59,999 stays at "59s", and an hour is still told in
// minutes.
it.each([
  [999, "999ms"],
  [59_999, "59s"],
  [61_000, "1m 1s"],
  [3_600_000, "60m 0s"],
])("%i ms read %s", (ms, text) => expect(formatSessionDuration(ms)).toBe(text));
