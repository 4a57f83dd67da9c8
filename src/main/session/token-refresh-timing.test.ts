/*
 * Checks when a token is renewed and how long failed renewals wait.
 */
import { afterAll, expect, it, vi } from "vitest";
import { renewalDelay, retryDelay } from "./token-refresh-timing";

// The clock stands still, so the expiries built into the table and the time read in `renewalDelay`
// agree to the millisecond.
vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-03-02T08:00:00Z") });
afterAll(() => void vi.useRealTimers());

const tokenOf = (payload: object) => `h.${Buffer.from(JSON.stringify(payload)).toString("base64url")}.s`;
const expiringIn = (seconds: number) => tokenOf({ exp: Date.now() / 1000 + seconds });
const second = 1000;

// Renewal is due 600 s before expiry: 3600 s left gives 3000 s, while 540 s is already inside that
// lead.
it.each([
  ["an hour left", expiringIn(3600), 3000 * second],
  ["nine minutes left", expiringIn(540), 0],
  ["expired", expiringIn(-5), 0],
  ["no expiry", tokenOf({ sub: "ada" }), null],
  ["an expiry of 0", tokenOf({ exp: 0 }), null],
  ["two parts", "h.s", null],
  ["no JSON inside", "h.x.s", null],
  ["no token", null, null],
])("a token with %s is renewed after its due time", (_what, token, delay) => {
  expect(renewalDelay(token, { justRenewed: false })).toBe(delay);
});

it("retries ever more slowly, up to 20 minutes", () => {
  // Doubling from 90 s would give 1440 s at the fifth try; the cap makes it 1200 s.
  const bases = [90, 180, 360, 720, 1200, 1200];
  for (const [attempt, base] of bases.entries()) {
    const delay = retryDelay(attempt) / second;
    expect(delay).toBeGreaterThanOrEqual(base);
    expect(delay).toBeLessThan(base + 30);
  }
});
