/*
 * Checks the wording of session ages, the tints of files and the step arithmetic, and through
 * rendered components the player and the limit on file rows. Time is controlled in two ways: the
 * session functions take NOW as an argument, while the player tests turn on fake timers. Computer
 * plays the owner of the step and the panel state, which the panel doesn't hold itself.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import type { WorkspaceFrame } from "../workspace-frames";
import { fileKindClass } from "./file-kind-class";
import { type ComputerPanelState, OssenComputerPanel } from "./ossen-computer-panel";
import { OssenFrameView } from "./ossen-frame-view";
import { sessionAgeText, sessionCue } from "./ossen-session";
import { stepAfterGrowth, stepAt } from "./step-player";

// Also runs after a failed test, so fake timers don't leak into the next one.
afterEach(() => {
  vi.useRealTimers();
});

const NOW = Date.parse("2026-03-02T12:00:00Z");
const minutesAgo = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();

// Several rows sit on a rounding limit: half a minute already reads 1m, and 36 hours are 1.5 days
// and read 2d. The time without a zone has to be taken as UTC to lie 10 minutes before NOW.
test.each([
  [minutesAgo(0.3), "just now", "done"],
  [minutesAgo(0.5), "1m ago", "done"],
  [minutesAgo(59), "59m ago", "done"],
  [minutesAgo(90), "2h ago", "idle"],
  [minutesAgo(30 * 60), "Yesterday", "idle"],
  [minutesAgo(36 * 60), "2d ago", "idle"],
  ["2026-03-02 11:50:00", "10m ago", "done"],
  ["soon", "", "idle"],
  [null, "", "idle"],
])("a session of %s is shown as “%s”, %s", (time, age, kind) => {
  expect(sessionAgeText(time, NOW)).toBe(age);
  expect(sessionCue(time, false, NOW).kind).toBe(kind);
});

// The last row fails if the lookup accepts inherited keys; "json" has no dot and is its own
// ending.
test.each([
  ["a/photo.PNG", false, "img"],
  ["a/photo.png", true, "del"],
  ["notes.mdx", false, "md"],
  ["json", false, "json"],
  ["Makefile", false, "dir"],
  ["a.constructor", false, "dir"],
])("%s (deleted: %s) is tinted as %s", (path, deleted, expected) => {
  expect(fileKindClass(path, deleted)).toBe(expected);
});

test("new steps take along who looks at the newest, and nobody else", () => {
  // Of 10 steps, 9 is the newest, so it moves on to 10 when one is added, while step 1 stays.
  // Growth from nothing goes to the last step.
  expect(stepAfterGrowth(9, 10, 11)).toBe(10);
  expect(stepAfterGrowth(1, 10, 11)).toBe(1);
  expect(stepAfterGrowth(0, 0, 3)).toBe(2);
  expect(stepAt(0.5, 5)).toBe(2);
  // A single step leaves nothing to choose.
  expect(stepAt(0.5, 1)).toBeNull();
});

const step = (id: number): WorkspaceFrame => ({
  ...{ id: `m:${id}`, kind: "terminal", toolName: "calc", label: `Calc ${id}`, content: "4" },
  ...{ status: "complete", ts: 0 },
});

function Computer({ count }: { count: number }) {
  // Starts at the last step, which is what makes play go back to the first.
  const [idx, setIdx] = useState(count - 1);
  const [panel, setPanel] = useState<ComputerPanelState>("open");
  const frames = Array.from({ length: count }, (_, index) => step(index));
  return <OssenComputerPanel {...{ frames, idx, setIdx, panel, setPanel }} live={false} />;
}

test("at the last step, play begins again at the first and stops at the end", () => {
  vi.useFakeTimers();
  render(<Computer count={3} />);
  // Each call plays one step: the next timer is set by an effect that runs as act ends, so one
  // longer advance wouldn't play two.
  const wait = () => act(() => vi.advanceTimersByTime(1500));
  fireEvent.click(screen.getByLabelText("Replay"));
  expect(screen.getByText("Step 1 / 3")).toBeTruthy();
  wait();
  expect(screen.getByText("Step 2 / 3")).toBeTruthy();
  wait();
  expect(screen.getByText("Step 3 / 3")).toBeTruthy();
  // The label is back from Pause, so the player has stopped.
  expect(screen.getByLabelText("Replay")).toBeTruthy();
});

test("closing the computer stops the player", () => {
  vi.useFakeTimers();
  render(<Computer count={3} />);
  fireEvent.click(screen.getByLabelText("Replay"));
  fireEvent.click(screen.getByLabelText("Close"));
  // Far more than the 1500 ms that are enough for one step, so a timer still running would show.
  act(() => vi.advanceTimersByTime(5000));
  expect(screen.getByText("Step 1 / 3")).toBeTruthy();
});

test("61 changed files make 60 rows and the rest as a number", () => {
  const created = Array.from({ length: 61 }, (_, index) => `file-${index}.md`);
  render(<OssenFrameView frame={{ ...step(1), kind: "files", diff: { created, modified: [], deleted: [] } }} />);
  // Each row says "created" once, so counting the word counts the rows.
  expect(screen.getAllByText("created")).toHaveLength(60);
  expect(screen.getByText("+1 more")).toBeTruthy();
});
