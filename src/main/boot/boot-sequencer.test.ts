/*
 * Drives the phase-2 sequencer and the boot metrics on fake timers, so that each delay can be
 * checked to the millisecond. The sequence helper wraps named steps and collects what they and the
 * sequencer report; the tests move the clock and compare that list. The later tests give the
 * metrics a clock of their own to check where time is counted from.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createBootMetrics } from "./boot-metrics";
import { createPhase2 } from "./boot-sequencer";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function sequence(steps: Record<string, () => unknown>) {
  const events: string[] = [];
  const phase2 = createPhase2({
    steps: Object.entries(steps).map(([name, run]) => ({
      name,
      run: () => {
        events.push(name);
        return run();
      },
    })),
    // Marks, steps, warnings and the flush share one list, so their order among each other is
    // checked too.
    mark: (name) => events.push(name),
    flush: () => events.push("flush"),
    logger: { warn: (...values) => events.push(values.join(" ")) },
  });
  return { phase2, events };
}

it("runs one step at a time, with a gap before each, and goes on after a failure", async () => {
  let connected = () => {};
  const { phase2, events } = sequence({
    popover() {
      throw new Error("no tray");
    },
    realtime: () =>
      new Promise<void>((resolve) => {
        // The step stays pending until the test calls this, which shows that the next one waits
        // for it.
        connected = resolve;
      }),
    badge() {},
  });
  // A second call gets the same promise and starts nothing anew.
  expect(phase2.run()).toBe(phase2.run());
  await vi.advanceTimersByTimeAsync(149);
  expect(events).toEqual(["phase2-start"]);
  // The popover step runs and fails at 150 ms; realtime begins at 300 ms and then holds up the
  // rest.
  await vi.advanceTimersByTimeAsync(1_000);
  expect(events).toEqual(["phase2-start", "popover", '[boot] phase-2 step "popover" failed: no tray', "realtime"]);
  connected();
  await vi.advanceTimersByTimeAsync(149);
  expect(events.at(-1)).toBe("realtime");
  await vi.advanceTimersByTimeAsync(1);
  expect(events.slice(-3)).toEqual(["badge", "phase2-done", "flush"]);
});

it("starts 400 ms after the pages can be used, and never a second time", async () => {
  const { phase2, events } = sequence({ step() {} });
  phase2.armFallback();
  // The fallback falls due at 10,000 ms and the settle timer at 10,100 ms. Both lie within the
  // long wait below, yet the steps may run only once.
  await vi.advanceTimersByTimeAsync(9_700);
  phase2.onFirstInteractive();
  await vi.advanceTimersByTimeAsync(299);
  expect(phase2.hasStarted()).toBe(false);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(events).toEqual(["phase2-start", "step", "phase2-done", "flush"]);
});

it("starts after 10 s when the pages never report", async () => {
  const { phase2 } = sequence({});
  phase2.armFallback();
  await vi.advanceTimersByTimeAsync(9_999);
  expect(phase2.hasStarted()).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  expect(phase2.hasStarted()).toBe(true);
});

it("keeps the first time of a mark and lets the pages set only theirs", () => {
  const lines: unknown[] = [];
  const clock = { now: Date.now, processCreatedAt: () => Date.now(), uptimeMs: () => 0 };
  const metrics = createBootMetrics(clock, { info: (line) => lines.push(line) });
  vi.advanceTimersByTime(200);
  expect(metrics.mark("app-ready")).toBe(true);
  vi.advanceTimersByTime(300);
  expect(metrics.mark("app-ready")).toBe(false);
  expect(metrics.markFromRenderer("first-paint")).toBe(true);
  // The first is a real mark, but not one for pages; the number is turned away before any lookup.
  for (const name of ["phase2-done", "__proto__", 7]) expect(metrics.markFromRenderer(name)).toBe(false);
  expect([metrics.flush(), metrics.flush()]).toEqual([true, false]);
  expect(lines).toEqual(["[boot] app-ready=200ms first-paint=500ms"]);
});

it.each([
  ["the process's own time", 1_000, 500],
  ["the uptime, where the system gives no time", null, 40],
  ["the uptime, where the system's time lies ahead", 2_000, 40],
])("measures from %s", (_, createdAt, expected) => {
  // A creation time of 1,000 gives 1,500 - 1,000 = 500. With null or 2,000 the origin is 1,500 -
  // 40 = 1,460, hence 40.
  const clock = { now: () => 1_500, processCreatedAt: () => createdAt, uptimeMs: () => 40.4 };
  const metrics = createBootMetrics(clock);
  metrics.mark("app-ready");
  expect(metrics.snapshot()).toEqual({ "app-ready": expected });
});

it("begins no further step once it is stopped", async () => {
  // Stopping takes effect after the next gap, before realtime begins; the closing mark and the
  // flush are left out as well.
  const { phase2, events } = sequence({ popover: () => phase2.stop(), realtime() {} });
  phase2.armFallback();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(events).toEqual(["phase2-start", "popover"]);
});
