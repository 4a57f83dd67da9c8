import { act, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { showToast, ToastHost } from "./toast";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("lets each toast have its own time", () => {
  render(<ToastHost />);
  const texts = () => screen.queryAllByRole("status").map((toast) => toast.textContent);
  act(() => void showToast("First", { durationMs: 1000 }));
  act(() => void vi.advanceTimersByTime(900));
  act(() => void showToast("Second", { durationMs: 1000 }));
  expect(texts()).toEqual(["First", "Second"]);
  act(() => void vi.advanceTimersByTime(100));
  expect(texts()).toEqual(["Second"]);
  act(() => void vi.advanceTimersByTime(900));
  expect(texts()).toEqual([]);
});
