/*
 * Checks small services of the page, each on its own: message anchors, the choice of layout, marks
 * of the start, and timers that depend on visibility. The timers run on fake time and on a
 * visibility that the tests set, so the counts of calls are exact.
 */
import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { parseMessageAnchor } from "./links";
import { installFakeHost } from "./testing/fake-host";
import { getUiMode, setUiMode, useUiMode } from "./ui-mode";
import { runWhenVisibleAfter, useVisibleInterval } from "./visible-timers";

describe("links", () => {
  // The slug ends at the first slash and has to begin with a letter or digit; what follows is the
  // id, slashes included, and may not be empty.
  it.each([
    ["#general/m1", { slug: "general", messageId: "m1" }],
    ["#general/m1/x", { slug: "general", messageId: "m1/x" }],
    ["#/chat", null],
    ["#/general/m1", null],
    ["#-general/m1", null],
    ["#.x/m1", null],
    ["#general/", null],
    ["", null],
  ])("anchor %s", (text, anchor) => {
    expect(parseMessageAnchor(text)).toEqual(anchor);
  });
});

describe("layout", () => {
  it("follows the choice made elsewhere in the page or in another window", () => {
    // The capital letter makes it no known choice, so the default counts.
    localStorage.setItem("qor:ui-mode", "Classic");
    expect(getUiMode()).toBe("new");
    const { result } = renderHook(useUiMode);
    act(() => setUiMode("classic"));
    expect(result.current[0]).toBe("classic");
    localStorage.setItem("qor:ui-mode", "new");
    // A window gets no storage event for its own change, so the test sends the one that another
    // window's change would cause.
    act(() => void window.dispatchEvent(new StorageEvent("storage", { key: "qor:ui-mode" })));
    expect(result.current[0]).toBe("new");
    expect(document.documentElement.dataset["uiMode"]).toBe("new");
  });
});

it("marks a step of the start once", async () => {
  const bootMark = vi.fn(async () => ({ ok: true }) as const);
  installFakeHost({ bootMark });
  const { markBootOnce } = await import("./boot-marks");
  markBootOnce("first-paint");
  markBootOnce("first-paint");
  expect(bootMark).toHaveBeenCalledExactlyOnceWith("first-paint");
});

describe("timers", () => {
  let visibility: DocumentVisibilityState;
  const show = (next: DocumentVisibilityState) => {
    // Set before the event, so that a listener which reads it then finds the new state.
    visibility = next;
    document.dispatchEvent(new Event("visibilitychange"));
  };

  beforeEach(() => {
    vi.useFakeTimers();
    visibility = "visible";
    vi.spyOn(document, "visibilityState", "get").mockImplementation(() => visibility);
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it("poll only on screen, at once when back, and with the latest function", () => {
    const [first, second] = [vi.fn(), vi.fn()];
    const { rerender, unmount } = renderHook(({ fn, ms }) => useVisibleInterval(fn, ms), {
      initialProps: { fn: first, ms: 1000 },
    });
    vi.advanceTimersByTime(1500);
    rerender({ fn: second, ms: 1000 });
    vi.advanceTimersByTime(500);
    // Ticks at 1000 and 2000: the new function at 1500 doesn't start the interval anew, or its
    // first call would come at 2500.
    expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 1]);
    show("hidden");
    vi.advanceTimersByTime(3_600_000);
    expect(second).toHaveBeenCalledTimes(1);
    show("visible");
    expect(second).toHaveBeenCalledTimes(2);
    vi.advanceTimersByTime(1000);
    expect(second).toHaveBeenCalledTimes(3);
    // An interval of 0 stops the polling: the count stays at 3.
    rerender({ fn: second, ms: 0 });
    vi.advanceTimersByTime(5000);
    unmount();
    show("visible");
    expect(second).toHaveBeenCalledTimes(3);
  });

  it("run once when the page comes into view, unless called off", () => {
    const [kept, off] = [vi.fn(), vi.fn()];
    show("hidden");
    runWhenVisibleAfter(kept, 1000, document);
    const cancel = runWhenVisibleAfter(off, 1000, document);
    vi.advanceTimersByTime(5000);
    expect(kept).not.toHaveBeenCalled();
    cancel();
    show("visible");
    // The first showing has run it, and this one must not run it again.
    show("visible");
    expect([kept.mock.calls.length, off.mock.calls.length]).toEqual([1, 0]);
  });
});
