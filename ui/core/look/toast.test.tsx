/*
 * Calls `showToast` beside a mounted `ToastHost` and reads the toasts by their role, on fake
 * timers so that each one's end can be met exactly.
 */
import { act, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { tellGone } from "../places/tell-gone";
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
  // "First" ends at 1000 ms; "Second", shown at 900, lasts until 1900.
  act(() => void vi.advanceTimersByTime(100));
  expect(texts()).toEqual(["Second"]);
  act(() => void vi.advanceTimersByTime(900));
  expect(texts()).toEqual([]);
});

it("never covers the window, however long what it is about is called", () => {
  render(<ToastHost />);
  act(() => tellGone(`#${"b".repeat(9000)}`));
  act(() => void showToast("b".repeat(9000)));
  const [gone, long] = screen.getAllByRole("status").map((toast) => toast.textContent ?? "");
  // The sign and 99 letters make 100 characters, then the name is cut. Toasts stand in the order
  // in which they were shown.
  expect(gone).toMatch(/^#b{99}… could not be opened\./);
  expect(long?.length).toBeLessThan(1000);
});
