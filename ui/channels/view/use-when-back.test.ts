import { renderHook } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { useWhenBack } from "./use-when-back";

it("tries again by itself while the channel is connected, ever more rarely, until it is there", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const load = vi.fn();
  const { rerender } = renderHook(({ connected, failed }) => useWhenBack(connected, failed, load), {
    initialProps: { connected: false, failed: true },
  });
  const countIn = (seconds: number) => {
    load.mockClear();
    vi.advanceTimersByTime(seconds * 1000);
    return load.mock.calls.length;
  };
  expect(countIn(60)).toBe(0);
  rerender({ connected: true, failed: true });
  expect([load.mock.calls.length, countIn(15), countIn(19), countIn(1)]).toEqual([1, 2, 0, 1]);
  rerender({ connected: true, failed: false });
  expect(countIn(600)).toBe(0);
});
