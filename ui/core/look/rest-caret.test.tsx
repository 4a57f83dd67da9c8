/*
 * Checks the resting caret on a fake clock, so that ten seconds pass at once.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { restCaret } from "./rest-caret";

afterEach(() => vi.useRealTimers());

it("stands still after ten quiet seconds, in the field that has it, and blinks again with the next key", () => {
  // Has to come before restCaret, which starts its first timer right away. The key after nine
  // seconds restarts the count: eighteen seconds in, only nine are quiet, and one more makes ten.
  vi.useFakeTimers();
  restCaret();
  render(<textarea />);
  const field = screen.getByRole("textbox");
  field.focus();
  vi.advanceTimersByTime(9_000);
  fireEvent.keyDown(field, { key: "a" });
  vi.advanceTimersByTime(9_000);
  expect(field.dataset["caret"]).toBeUndefined();
  vi.advanceTimersByTime(1_000);
  expect(field.dataset["caret"]).toBe("still");
  fireEvent.keyDown(field, { key: "b" });
  expect(field.dataset["caret"]).toBeUndefined();
});
