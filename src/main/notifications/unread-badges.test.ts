/*
 * Tests the badges together with the real unread counter; only the engine's answer, the local
 * counts and the painting are replaced. Each test sets what the engine and the sockets would
 * report, triggers an event and reads the painted totals, the last being what the user sees.
 * Timers are faked, and advancing them also lets pending promises finish.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createUnreadBadges, type UnreadBadges } from "./unread-badges";
import { createTrayUnread } from "./unread-total";

let requests: number;
let unreads: Record<string, number>;
let localCounts: Record<string, number>;
let painted: number[];
let badges: UnreadBadges;
/**
 * Runs while a request is being answered, so a test can change the local counts at that moment.
 */
let duringAnswer = () => {};

beforeEach(() => {
  vi.useFakeTimers();
  requests = 0;
  unreads = { general: 2, dev: 1 };
  localCounts = {};
  painted = [];
  duringAnswer = () => {};
  const counter = createTrayUnread({
    async request() {
      requests++;
      duringAnswer();
      return Response.json({ unreads });
    },
    getAuth: () => ({ token: "t", base: "http://engine.example" }),
    getLocalCounts: () => localCounts,
  });
  badges = createUnreadBadges(counter, (total) => painted.push(total));
});
afterEach(() => void vi.useRealTimers());

it("asks the engine at once and every 30 seconds, however often it was started, until it is stopped", async () => {
  badges.start();
  badges.start();
  await vi.advanceTimersByTimeAsync(59_000);
  // The requests fall at 0 and 30 seconds, and 2 + 1 unread make 3; a second set of timers or a
  // second first request would raise the count.
  expect([requests, painted.at(-1)]).toEqual([2, 3]);
  badges.stop();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(requests).toBe(2);
});

it("shows a read at once and what was read elsewhere when the window gets the focus", async () => {
  badges.start();
  await vi.advanceTimersByTimeAsync(1_000);
  badges.onRead("general");
  // Reading "general" takes its 2 off the total of 3.
  expect(painted.at(-1)).toBe(1);
  await vi.advanceTimersByTimeAsync(1_000);
  unreads = {};
  badges.onWindowFocus();
  await vi.advanceTimersByTimeAsync(0);
  expect(painted.at(-1)).toBe(0);
});

it("asks the engine at once what was written in a new channel before its socket was there", async () => {
  badges.start();
  badges.onConnect("general");
  await vi.advanceTimersByTimeAsync(1_000);
  badges.onConnect("general");
  // A channel the engine is already reporting causes no further request.
  expect(requests).toBe(1);
  unreads = { ...unreads, lab: 1 };
  badges.onConnect("lab");
  await vi.advanceTimersByTimeAsync(0);
  // The new channel adds its 1 to the 3 known before.
  expect([requests, painted.at(-1)]).toEqual([2, 4]);
});

it("never shows missed messages twice after a reconnect", async () => {
  badges.onReconnect();
  // The local counts now hold the same messages as the engine's answer; added up they would paint
  // 6, so the maximum is checked as well as the last total.
  localCounts = { general: 2, dev: 1 };
  badges.onReconnect();
  await vi.advanceTimersByTimeAsync(0);
  expect([requests, Math.max(...painted), painted.at(-1)]).toEqual([2, 3, 3]);
});

it("counts a message once that came while the engine was counting, after five seconds at most", async () => {
  duringAnswer = () => {
    localCounts = { dev: 1 };
  };
  badges.start();
  await vi.advanceTimersByTimeAsync(0);
  // The engine's 3 and the local 1 are added until a later answer settles whether they overlap.
  expect(painted.at(-1)).toBe(4);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(painted.at(-1)).toBe(3);
  await vi.advanceTimersByTimeAsync(20_000);
  // After 25 seconds in all, the doubt has cost one extra request, and the regular one at 30
  // seconds is not yet due.
  expect(requests).toBe(2);
});

it("asks for the counts of whoever has just signed in", async () => {
  badges.onReset();
  // The request starts in a microtask after the reset, so the test has to let it run first.
  await vi.advanceTimersByTimeAsync(0);
  expect(painted.at(-1)).toBe(3);
});
