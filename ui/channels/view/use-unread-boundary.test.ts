/*
 * Runs useUnreadBoundary against a fake engine and checks when a channel counts as read and when a
 * mark holds that back. Each test calls open(), which sets the engine's answers and renders the
 * hook, then moves the clock with pass() and counts the mark-read requests that reached the
 * engine. Two clocks run side by side: setTimeout is faked for the hook's delay, while the
 * engine's answers need real time.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, renderHook } from "@testing-library/react";
import { afterAll, afterEach, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

/**
 * The engine must run and its address be set before the hook is imported, hence the dynamic
 * imports below.
 */
const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { useUnreadBoundary } = await import("./use-unread-boundary");
const { CHANNEL_UNREAD_CHANGED_EVENT } = await import("../realtime/unread-marks");

const markRead = vi.fn();
const onError = vi.fn();
const changes: boolean[] = [];
const onChange = (event: Event) => void (event instanceof CustomEvent && changes.push(event.detail.marked));

/**
 * Taken before beforeEach installs the fake timers; the faked one would never fire while
 * answersArrive waits for it.
 */
const realTimeout = globalThis.setTimeout;
/** Lets answers of the engine arrive while the page's clock stands still. */
const answersArrive = () => act(() => new Promise<void>((arrived) => realTimeout(arrived, 60)));
/**
 * A delay that runs out here may send a request, so its answer is awaited before the test goes on.
 */
const pass = async (ms: number) => {
  await act(() => vi.advanceTimersByTimeAsync(ms));
  await answersArrive();
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  vi.clearAllMocks();
  changes.length = 0;
  window.addEventListener(CHANNEL_UNREAD_CHANGED_EVENT, onChange);
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
});
afterEach(() => {
  vi.useRealTimers();
  window.removeEventListener(CHANNEL_UNREAD_CHANGED_EVENT, onChange);
});
afterAll(engine.stop);

const readRequests = () => engine.requests.filter(({ path }) => path.endsWith("/general/activity/mark-read")).length;

async function open({ markedFrom = "", isMember = true } = {}) {
  engine.answer(({ path }) => {
    // Whatever is not the look-up of marks fails, so mark-read requests are counted but refused.
    if (!path.endsWith("channel-unreads")) return { status: 500 };
    return { json: { markedUnread: markedFrom ? { general: { messageId: markedFrom } } : {} } };
  });
  const options = { slug: "general", isMember, hasMarks: true, markRead, onError };
  const view = renderHook(({ messages }) => useUnreadBoundary({ ...options, messages }), {
    initialProps: { messages: [{ id: "m1" }, { id: "m2" }] },
  });
  await answersArrive();
  return view;
}

it("marks a channel read 1.5 seconds after opening, and after others' messages have come into view", async () => {
  const { result } = await open();
  await pass(1_500);
  expect(readRequests()).toBe(1);

  // Without focus, noteSeen starts no delay and only remembers that something was seen; the focus
  // event below starts it, hence the second request.
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  act(() => result.current.noteSeen());
  await pass(1_500);
  expect(readRequests()).toBe(1);
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  act(() => void window.dispatchEvent(new Event("focus")));
  await pass(1_500);
  expect(readRequests()).toBe(2);
});

it("leaves unread what comes after the window was closed on a channel that was just opened", async () => {
  await open();
  // Here the delay is already running when focus goes. Its callback finds no focus after 1.5
  // seconds, sends nothing and leaves the rest to the focus event.
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  await pass(1_500);
  expect(readRequests()).toBe(0);
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  act(() => void window.dispatchEvent(new Event("focus")));
  await pass(1_500);
  expect(readRequests()).toBe(1);
});

it("leaves it unread when the user goes on at once", async () => {
  const { unmount } = await open();
  // At 1.4 seconds the delay is still pending. Unmounting clears it, so 1.5 seconds more bring no
  // request.
  await pass(1_400);
  unmount();
  await pass(1_500);
  expect(readRequests()).toBe(0);
});

it("marks nothing for somebody who has not joined", async () => {
  const { result } = await open({ isMember: false });
  act(() => result.current.noteSeen());
  await pass(1_500);
  // Not even the mark is looked up, and noteSeen returns early because the visit never becomes
  // ready.
  expect(engine.requests).toEqual([]);
});

it("keeps what the user has marked unread, and the mark when the engine refuses to end it", async () => {
  // The mark may stand at a message that is not loaded: only m1 and m2 are. Never having been
  // there, m4 does not count as deleted.
  const { result } = await open({ markedFrom: "m4" });
  act(() => {
    result.current.noteSeen();
    result.current.guardedMarkRead();
  });
  await pass(1_500);
  expect([result.current.boundaryId, readRequests(), markRead.mock.calls.length]).toEqual(["m4", 0, 0]);

  // The mark goes at once, before the engine has answered. The refusal brings it back, which gives
  // the three changes: true from the look-up, false here, true again.
  act(() => void result.current.markAsRead());
  expect(result.current.boundaryId).toBeNull();
  await answersArrive();
  expect(result.current.boundaryId).toBe("m4");
  expect(changes).toEqual([true, false, true]);
  expect(onError).toHaveBeenCalledExactlyOnceWith("Could not mark as read - try again");
});

it.each([
  ["stands at the next message", "m2", 0],
  ["ends", "", 1],
])("a mark %s when its message is deleted", async (_, next, reads) => {
  const { result, rerender } = await open({ markedFrom: "m1" });
  expect(result.current.boundaryId).toBe("m1");
  const markedUnread = next ? { general: { messageId: next } } : {};
  // Set before the rerender, because the loss of m1 makes the hook look the mark up again.
  engine.answer(({ path }) => (path.endsWith("channel-unreads") ? { json: { markedUnread } } : {}));
  rerender({ messages: [{ id: "m2" }] });
  await answersArrive();
  expect(result.current.boundaryId).toBe(next || null);
  await pass(1_500);
  expect(readRequests()).toBe(reads);
});

it("does not mark the channel read while the engine stores the mark: that would end it", async () => {
  const { result } = await open();
  // Leaves 0.1 seconds of the delay, so it runs out while the PUT below is still unanswered. The
  // mark is noted before the PUT is sent, and the delay stops at it.
  await pass(1_400);
  engine.answer(() => "hang");
  act(() => void result.current.markUnread("m2"));
  await pass(1_500);
  expect(engine.requests.map(({ method }) => method)).toEqual(["PUT"]);
});
