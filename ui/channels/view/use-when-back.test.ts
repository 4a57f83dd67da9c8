/*
 * Drives useWhenBack on fake timers with a load that ends only when the test calls end(), so that
 * both the waits and the pause during a running try can be counted.
 */
import { renderHook } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { useWhenBack } from "./use-when-back";

it("tries again by itself while the channel is connected, ever more rarely, and never before the last try has ended", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let end = () => {};
  const load = vi.fn(
    () =>
      new Promise<void>((resolve) => {
        end = resolve;
      }),
  );
  const { rerender } = renderHook(({ connected, failed }) => useWhenBack(connected, failed, load), {
    initialProps: { connected: false, failed: true },
  });
  // Counts only the tries within this span, as earlier calls are cleared first.
  const countIn = async (seconds: number) => {
    load.mockClear();
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    return load.mock.calls.length;
  };
  expect(await countIn(60)).toBe(0);
  rerender({ connected: true, failed: true });
  // The first entry is read before countIn clears it: one try on connecting, then none in 600
  // seconds because that try has not ended.
  expect([load.mock.calls.length, await countIn(600)]).toEqual([1, 0]);
  end();
  // The wait is 5 seconds after the first try and 10 after the second; 4.9 + 0.2 and 9.9 + 0.2
  // just cross them.
  expect([await countIn(4.9), await countIn(0.2), await countIn(600)]).toEqual([0, 1, 0]);
  end();
  expect([await countIn(9.9), await countIn(0.2)]).toEqual([0, 1]);
  end();
  // The cleanup comes before the ended try can plan its next one, so no further wait starts.
  rerender({ connected: true, failed: false });
  expect(await countIn(600)).toBe(0);
});
