/*
 * Tests the live view with a fake host, scripted lease answers and a fake clock. Many tests go
 * through open, which renders the component and returns the mocks along with helpers that push
 * host events. The others call the parser, the input and text helpers or the watch directly.
 * Timers run when a test calls pass, which lets promises settle too, so a test decides the order
 * of reads, retries and events.
 */
import type { ComputerViewStatus } from "@shared/bridge";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { CloudBrowserLiveView } from "./cloud-browser-live-view";
import { keyInput, mouseInput, pointIn } from "./cloud-input";
import { parseLease } from "./lease";
import type { LeaseClient, LeaseReadResult } from "./lease-client";
import { sitesText, timeLeftText } from "./lease-words";
import { watchCloudBrowser } from "./watch-cloud-browser";

/**
 * A lease as the engine sends it, complete enough to be parsed. Tests override single fields.
 */
const WIRE = {
  ...{ id: "l1", status: "active", control: "agent", epoch: 1, take_control_available: true },
  ...{ started_at: "2026-03-10T09:00:00Z", expires_at: "2026-03-10T09:20:00Z", egress_allow: ["a.example"] },
};
/**
 * Runs the real parser, so a change that breaks a rule yields "unavailable" rather than an
 * impossible lease.
 */
const leaseOf = (change: object = {}): LeaseReadResult => {
  const lease = parseLease({ ...WIRE, ...change });
  return lease ? { kind: "lease", lease } : { kind: "unavailable" };
};
const NONE: LeaseReadResult = { kind: "none" };
const FAILED: LeaseReadResult = { kind: "unavailable" };
const request = { approvalId: "a1", toolName: "browser_take_control", message: "Take control.", argsPreview: {} };

beforeEach(() => {
  // The clock starts at the lease's started_at, which leaves 20 minutes until expires_at.
  vi.useFakeTimers({ now: Date.parse("2026-03-10T09:00:00Z") });
});
afterEach(() => vi.useRealTimers());

/** Answers the reads in their order; the last one stays. */
async function open(...answers: (LeaseReadResult | Promise<LeaseReadResult>)[]) {
  // A promise among the answers keeps its read pending until the test resolves it; that is how a
  // late answer is staged.
  const reads = vi.fn(async () => (answers.length > 1 ? answers.shift()! : answers[0]!));
  const api: LeaseClient = {
    readLease: reads,
    stopLease: vi.fn(async () => ({ ok: true, value: null }) as const),
    handBack: vi.fn(async () => ({ ok: true, value: null }) as const),
    requestTakeControl: vi.fn(
      async () => ({ ok: true, value: { ...request, expiresAt: "2026-03-10T09:01:00Z", onBehalfOf: null } }) as const,
    ),
  };
  // The wider return type lets a test switch to a failure later with mockResolvedValue.
  const viewOpen = vi.fn(async () => ({ ok: true }) as { ok: true } | { ok: false; error: string; status?: number });
  const input = vi.fn(async () => ({ ok: true }) as const);
  const host = installFakeHost({
    computerViewOpen: viewOpen,
    computerViewInput: input,
    computerViewClose: vi.fn(async () => ({ ok: true }) as const),
  });
  const view = render(<CloudBrowserLiveView conversationId="conv_1" api={api} />);
  // No time passes, but the first read and the opening of the view get to settle before the test
  // looks.
  await pass(0);
  // Uses the id from WIRE, since openLiveView drops events for another lease.
  const tell = (status: object) =>
    act(async () => host.push("onComputerStatus", { leaseId: "l1", ...status } as ComputerViewStatus));
  const steer = (owner: "agent" | "human", epoch: number) =>
    act(async () => host.push("onComputerState", { leaseId: "l1", owner, epoch }));
  return { api, reads, viewOpen, input, host, tell, steer, ...view };
}

/**
 * Runs the timers that fall due together with the promise callbacks between them, inside act so
 * that React has rendered afterwards.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole("button", { name })));
/**
 * Finds the pane and the notice of an ended browser alike, as both are regions with this name.
 * Null means that neither is shown.
 */
const pane = () => screen.queryByRole("region", { name: "Cloud browser" });

it("stays through a lost answer, and away where there never was one", async () => {
  const { reads } = await open(leaseOf(), FAILED, leaseOf());
  await pass(5000);
  // The second read, after 5 seconds, failed, yet the pane is still up.
  expect([pane() !== null, reads.mock.calls.length]).toEqual([true, 2]);
  await pass(5000);
  expect(reads).toHaveBeenCalledTimes(3);
});

it("ends its reads where the first one fails", async () => {
  const { reads } = await open(FAILED, leaseOf());
  await pass(60_000);
  // A minute brings no second read, although a good lease was waiting as the next answer.
  expect([pane(), reads.mock.calls.length]).toEqual([null, 1]);
});

it.each([
  [[leaseOf(), NONE], "The session ended. Cloud browsers stop after 5 minutes without activity."],
  [[leaseOf(), leaseOf({ status: "ended", end_reason: "hard_max" })], "The session reached its maximum length."],
])("says how a browser ended, until that is dismissed", async (answers, text) => {
  await open(...answers);
  await pass(5000);
  expect(pane()?.textContent).toBe(text);
  await press("Dismiss");
  // Goes past the time of further reads, to show that they do not bring the notice back.
  await pass(10_000);
  expect(pane()).toBeNull();
});

// The lease was no further than "starting" when the next read found none, so there is no end to
// report.
it("says nothing of one that never began", async () => {
  await open(leaseOf({ status: "starting" }), NONE);
  await pass(5000);
  expect(pane()).toBeNull();
});

it("stays stopped whatever an older read says", async () => {
  // Replaced by the promise's resolve function, which is set at once because the executor runs
  // synchronously.
  let answer = (_: LeaseReadResult) => {};
  const late = new Promise<LeaseReadResult>((resolve) => {
    answer = resolve;
  });
  await open(leaseOf(), late, NONE);
  await pass(5000);
  // The second read is still pending here. It then answers with an active lease, which must not
  // undo the stop.
  await press("Stop");
  await act(async () => answer(leaseOf()));
  expect(pane()?.textContent).toBe("You stopped the session.");
  // The following read finds no lease; the words about the user's own stop must remain rather than
  // give way to those about inactivity.
  await pass(5000);
  expect(pane()?.textContent).toBe("You stopped the session.");
});

it("offers control again when nobody has decided in time", async () => {
  await open(leaseOf());
  await press("Take control");
  expect(screen.getByText("Waiting for your approval")).toBeDefined();
  expect(screen.queryByRole("button", { name: "Take control" })).toBeNull();
  // The approval expires at 09:01:00, exactly 60 seconds after the clock's start.
  await pass(60_000);
  expect(screen.getByText("Control was not granted.")).toBeDefined();
  expect(screen.getByRole("button", { name: "Take control" })).toBeDefined();
});

it("takes the keyboard along from the wish for control to the browser itself", async () => {
  const { steer } = await open(leaseOf(), leaseOf({ control: "human", epoch: 2 }));
  // fireEvent.click does not move the focus as a real click can, so the button is focused by hand.
  screen.getByRole("button", { name: "Take control" }).focus();
  await press("Take control");
  await pass(0);
  // The focused button has gone from the pane, and the focus went on to the approval that took its
  // place.
  expect(document.activeElement).toBe(screen.getByRole("region", { name: "Approval" }));
  // The host now names the same owner and epoch as the second lease answer, human and 2, and the
  // canvas becomes focusable.
  await steer("human", 2);
  await pass(0);
  expect(document.activeElement).toBe(screen.getByRole("img", { name: "Cloud browser, you have control" }));
});

it("passes keys on only while host and lease both say that the user steers", async () => {
  const { input, steer } = await open(leaseOf({ control: "human", epoch: 2 }));
  const canvas = () => screen.getByRole("img", { name: /Cloud browser/ });
  // The host says agent while the lease says human: the canvas must leave the tab order and send
  // nothing.
  await steer("agent", 1);
  fireEvent.keyDown(canvas(), { key: "a" });
  expect([canvas().tabIndex, input.mock.calls.length]).toEqual([-1, 0]);
  await steer("human", 2);
  canvas().focus();
  fireEvent.keyDown(canvas(), { key: "A", code: "KeyA", shiftKey: true });
  // A key that writes gives two messages, keyDown and char. Shift counts 8 in modifiers, and the
  // epoch, which keyInput does not set, has been added on the way to the host.
  expect(input.mock.calls).toEqual([
    ["l1", { t: "key", type: "keyDown", key: "A", code: "KeyA", modifiers: 8, epoch: 2 }],
    ["l1", { t: "key", type: "char", text: "A", key: "A", code: "KeyA", modifiers: 8, epoch: 2 }],
  ]);
  // The way out for the keyboard.
  fireEvent.keyDown(canvas(), { key: "F6" });
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Hand back" }));
});

it("tries a broken view five times, longer and longer apart, and counts anew once it stood", async () => {
  const { viewOpen, tell } = await open(leaseOf());
  viewOpen.mockResolvedValue({ ok: false, error: "network" });
  // Both events tell of the same break. The second finds a retry already planned and must not plan
  // another.
  await tell({ state: "error" });
  await tell({ state: "closed", code: 1006, reason: "" });
  // The wait is 1000 * 2 ** n, capped: n = 1 to 3 give 2000, 4000 and 8000; n = 4 and 5 would give
  // 16,000 and 32,000 and are cut to 15,000.
  for (const wait of [2000, 4000, 8000, 15_000, 15_000]) {
    const before = viewOpen.mock.calls.length;
    // Stops one millisecond short, to show that the retry does not come early.
    await pass(wait - 1);
    expect(viewOpen).toHaveBeenCalledTimes(before);
    await pass(1);
    expect(viewOpen).toHaveBeenCalledTimes(before + 1);
  }
  expect(screen.getByText("The live view could not connect.")).toBeDefined();
  await pass(60_000);
  // The opening at the start and five retries; another minute adds none.
  expect(viewOpen).toHaveBeenCalledTimes(6);
});

it.each([
  [4001, "The live view was opened elsewhere."],
  [1000, null],
])("leaves a view closed with %i as it is", async (code, note) => {
  const { viewOpen, tell } = await open(leaseOf());
  await tell({ state: "closed", code, reason: "" });
  await pass(30_000);
  // Half a minute is longer than the longest wait, so a planned retry would have shown up as a
  // second call.
  expect(viewOpen).toHaveBeenCalledTimes(1);
  // getByText throws when the words are absent; with null there are none to look for.
  expect(note === null || screen.getByText(note)).toBeTruthy();
});

// Breaks one rule at a time, for example an epoch below 1, an id one character over the limit of
// 64, and an owner that is neither agent nor human.
it.each([{ epoch: 0 }, { id: "x".repeat(65) }, { control: "user" }, { expires_at: "" }])(
  "takes no lease with %o",
  (change) => {
    expect(parseLease({ ...WIRE, ...change })).toBeNull();
  },
);

it("tells where the pointer is, what is pressed and how long is left", () => {
  const box = { left: 10, top: 10, width: 512, height: 384 };
  // The right edge is 512 / 512 = 1, or 1024 in the picture, and is held to the last column, 1023.
  expect(pointIn(box, { clientX: 522, clientY: 10 })).toEqual({ x: 1023, y: 0 });
  // Without a width the share is 0 / 0, which is NaN, and no message is made.
  expect(mouseInput("mousePressed", { ...box, width: 0 }, { clientX: 10, clientY: 10 })).toEqual([]);
  const key = (name: string, ctrlKey = false) =>
    keyInput("keyDown", { key: name, code: "", ctrlKey, altKey: false, metaKey: false, shiftKey: false });
  // Ctrl+C and F5 write nothing and give keyDown alone; a plain c gives a char message as well.
  expect([key("c", true).length, key("F5").length, key("c").length]).toEqual([1, 1, 2]);
  const now = Date.parse("2026-03-10T09:00:00Z");
  // The first has 89.1 seconds left, rounded up to 90 and so told in minutes; the second has
  // exactly 89. A time without a zone is read as UTC here.
  expect(
    ["2026-03-10 09:01:29.1", "2026-03-10T09:01:29Z", "", "2026-03-10T08:00:00Z"].map((at) => timeLeftText(at, now)),
  ).toEqual(["2 min left", "89 s left", "ending", "ending"]);
  expect(sitesText(["a", "b", "c", "d", "e"])).toBe("Allowed sites: a, b, c, d...");
});

it("opens a view that was opened elsewhere again for whoever is given control", async () => {
  const { api } = await open(leaseOf());
  const done = async () => ({ ok: true }) as const;
  const computerViewOpen = vi.fn(done);
  let tell = (_: ComputerViewStatus) => {};
  const ignored = () => () => {};
  const host = {
    ...{ computerViewOpen, computerViewClose: done, computerViewInput: done },
    ...{ onComputerFrame: ignored, onComputerState: ignored },
    // Keeps the listener, so that the test can speak as the host without rendering anything.
    onComputerStatus(listener: typeof tell) {
      tell = listener;
      return () => {};
    },
  };
  const watch = watchCloudBrowser("conv_1", api, host, () => {});
  await pass(0);
  // This code plans no retry, so a second opening has to come from the approval.
  tell({ leaseId: "l1", state: "closed", code: 4001, reason: "" });
  // A refusal must leave the view closed; the count is checked before the approval is given.
  watch.decided(false);
  await pass(0);
  expect(computerViewOpen).toHaveBeenCalledTimes(1);
  watch.decided(true);
  await pass(0);
  expect(computerViewOpen).toHaveBeenCalledTimes(2);
  watch.close();
});
