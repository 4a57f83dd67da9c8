/*
 * Checks when `useFollowEnd` counts the reader as away from the end, and that it goes on following
 * after `release` even if no scroll comes. Both tests drive the hook with a bare div as its
 * scroller.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { SCROLL_BEGINS_WITHIN_MS, useFollowEnd } from "./use-follow-end";

it("follows an end that has moved on since the list was sent there, until the reader goes up", () => {
  const { result } = renderHook(() => useFollowEnd(1, 0, () => undefined));
  const list = document.createElement("div");
  result.current.scroller.current = list;
  /** The page of the tests has no heights: the list shows nothing of all that it holds. */
  const isAwayAt = (top: number, height: number) => {
    Object.defineProperty(list, "scrollHeight", { configurable: true, value: height });
    list.scrollTop = top;
    act(result.current.onScroll);
    return result.current.away;
  };
  // 640 of 1000 is short of the end, but further down than 600, so it isn't away; going back up to
  // 500 is.
  expect([isAwayAt(600, 600), isAwayAt(640, 1000), isAwayAt(500, 1000)]).toEqual([false, false, true]);
});

it("follows on after a jump to what was in sight, which scrolls nowhere", () => {
  vi.useFakeTimers();
  const onSeen = vi.fn();
  const { result, rerender } = renderHook(({ count }) => useFollowEnd(count, 0, onSeen), {
    initialProps: { count: 1 },
  });
  result.current.scroller.current = document.createElement("div");
  act(result.current.release);
  act(() => void vi.advanceTimersByTime(SCROLL_BEGINS_WITHIN_MS));
  // Drops earlier calls, so the one expected below comes from the new count.
  onSeen.mockClear();
  rerender({ count: 2 });
  vi.useRealTimers();
  expect([onSeen.mock.calls.length, result.current.unseen]).toEqual([1, 0]);
});
