/*
 * Checks the waits before a reconnect, the reading of Retry-After and the limiter for tasks. The
 * delay tables replace the random draw with a fixed one, so that exact numbers can be expected;
 * the crowd test uses the real one and has only loose bounds. The limiter tests rely on tasks
 * starting in a microtask, not within run.
 */
import { describe, expect, it } from "vitest";
import {
  createLimiter,
  fullJitterDelay,
  parseRetryAfter,
  reconnectDelay,
  retryAfterFromResponse,
} from "./reconnect-backoff";

const at = (value: number) => ({ random: () => value });
/**
 * The draw stays below 1, so with rounding down the ceiling itself is never reached: 999 and not
 * 1000.
 */
const latest = at(0.999999);

// For attempt 3 the ceiling is 1000 * 8 = 8000, and half the way up from 250 gives 4125. A wait
// asked for by the server replaces this reckoning whatever the attempt: 10,000 plus half of the
// 2000 spread is 11,000.
it.each([
  [reconnectDelay(0, at(0)), 250],
  [reconnectDelay(0, latest), 999],
  [reconnectDelay(3, latest), 7999],
  [reconnectDelay(3, at(0.5)), 4125],
  [reconnectDelay(50, latest), 29_999],
  [reconnectDelay(Number.NaN, latest), 999],
  [fullJitterDelay(2, { capMs: 100, minMs: 500 }), 100],
  [reconnectDelay(0, { baseMs: 250, capMs: 250, minMs: 0, ...latest }), 249],
  [reconnectDelay(1, { retryAfterMs: null, ...at(0) }), 250],
  [reconnectDelay(9, { retryAfterMs: 10_000, ...at(0) }), 10_000],
  [reconnectDelay(0, { retryAfterMs: 10_000, ...at(0.5) }), 11_000],
  [reconnectDelay(0, { retryAfterMs: 0, ...at(0.5) }), 1000],
])("delay %d is %d", (delay, expected) => {
  expect(delay).toBe(expected);
});

it("spreads a crowd of clients over the whole window", () => {
  const delays = Array.from({ length: 1000 }, () => reconnectDelay(4));
  const perSecond = new Map<number, number>();
  for (const delay of delays) {
    const bucket = Math.trunc(delay / 1000);
    perSecond.set(bucket, (perSecond.get(bucket) ?? 0) + 1);
  }
  // Attempt 4 spreads from 250 to 16,000 ms, so about 63 of the 1000 delays fall into a full
  // second.
  expect(perSecond.size).toBeGreaterThanOrEqual(10);
  expect(Math.max(...perSecond.values())).toBeLessThan(250);
});

it.each([
  ["120", 120_000],
  [" 2.5 ", 2500],
  ["0", 0],
  ["999999", 300_000],
  ["Thu, 01 Jan 2026 00:00:30 GMT", 30_000],
  ["Wed, 31 Dec 2025 00:00:00 GMT", 0],
  ["soon", null],
  ["-5x", null],
  ["", null],
  [null, null],
])("Retry-After %j means %j ms", (value, ms) => {
  expect(parseRetryAfter(value, Date.UTC(2026, 0, 1))).toBe(ms);
});

it("reads the header wherever there is one", () => {
  expect(retryAfterFromResponse(new Response("", { headers: { "Retry-After": "3" } }))).toBe(3000);
  // The arrow function matters: map would otherwise pass the index on as `now`.
  expect([null, {}, { headers: {} }, new Response()].map((response) => retryAfterFromResponse(response))).toEqual([
    null,
    null,
    null,
    null,
  ]);
});

describe("the limiter", () => {
  it("starts tasks in their order, so many at a time, and each caller gets its own result", async () => {
    const limiter = createLimiter(3);
    const started: number[] = [];
    let most = 0;
    const results = Array.from({ length: 10 }, (_, index) =>
      limiter.run(async () => {
        started.push(index);
        most = Math.max(most, limiter.active);
        await new Promise((resolve) => setTimeout(resolve, 3));
        if (index === 4) throw new Error("no");
        return index;
      }),
    );
    // Three tasks have left the queue at once, yet none has run its first line.
    expect([started.length, limiter.pending]).toEqual([0, 7]);
    const settled = await Promise.allSettled(results);
    expect(settled.map((result) => (result.status === "fulfilled" ? result.value : "failed"))).toEqual([
      0,
      1,
      2,
      3,
      "failed",
      5,
      6,
      7,
      8,
      9,
    ]);
    expect([started, most, limiter.active]).toEqual([[0, 1, 2, 3, 4, 5, 6, 7, 8, 9], 3, 0]);
  });

  it("goes on after a task that throws at once, whatever limit it was given", async () => {
    // NaN becomes a limit of 1, so the second task can start only if the one that throws gives its
    // place back.
    const limiter = createLimiter(Number.NaN);
    const failed = limiter.run(() => {
      throw new Error("no");
    });
    const next = limiter.run(() => "next");
    await expect(failed).rejects.toThrow("no");
    expect(await next).toBe("next");
  });
});
