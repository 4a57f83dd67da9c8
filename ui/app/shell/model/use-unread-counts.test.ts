/*
 * Runs the unread counts hook against a fake engine and a fake host. The engine's answers give the
 * counts, while window events, host pushes and the hook's own function play the user and new
 * messages. The tests cover how these mix: marks beside counts, answers that change nothing,
 * messages close together, reading during a request, and an engine that fails.
 */
import { act, renderHook, waitFor } from "@testing-library/react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../../core/session/testing/fake-engine";
import { installFakeHost } from "../../../core/session/testing/fake-host";

/**
 * The order matters: a static import of the hook would be evaluated before the stub, so code that
 * reads the engine's address while loading would miss it.
 */
const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(() => engine.stop());
const { useUnreadCounts } = await import("./use-unread-counts");

/**
 * Read at each request, so a test can change the next answer by assigning to it.
 */
let unreads: EngineAnswer;
beforeEach(() => {
  // Gives lab 2 and office 1: a mark with a message counts as one, and the empty mark of orders
  // adds nothing.
  unreads = { json: { unreads: { lab: 2 }, markedUnread: { office: { messageId: "cmsg_1" }, orders: {} } } };
  engine.answer(({ path }) => (path.endsWith("/activity/unread") ? { json: { unread: 7 } } : unreads));
});

const emit = (slug: string, marked: boolean) =>
  act(() => window.dispatchEvent(new CustomEvent("qor:channel-unread-changed", { detail: { slug, marked } })));

it("counts what is new and what was marked, and follows what the user does", async () => {
  installFakeHost();
  const { result } = renderHook(useUnreadCounts);
  await waitFor(() => expect(result.current.channelUnreads).toEqual({ lab: 2, office: 1 }));
  await waitFor(() => expect(result.current.activityUnread).toBe(7));
  emit("suppliers", true);
  emit("lab", false);
  expect(result.current.channelUnreads).toEqual({ office: 1, suppliers: 1 });
  act(() => result.current.markChannelRead("office"));
  expect(result.current.channelUnreads).toEqual({ suppliers: 1 });
});

it("stays as it is when the next answer says the same", async () => {
  const host = installFakeHost();
  const { result } = renderHook(useUnreadCounts);
  await waitFor(() => expect(result.current.channelUnreads).toEqual({ lab: 2, office: 1 }));
  const before = result.current.channelUnreads;
  // One load sends two requests, so more than one new request means that both have gone out. The
  // short wait then lets the answers arrive, and `toBe` checks that the very same object is kept.
  const asked = engine.requests.length;
  act(() => host.push("onChannelEvent", { type: "message", slug: "orders" }));
  await waitFor(() => expect(engine.requests.length).toBeGreaterThan(asked + 1));
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
  expect(result.current.channelUnreads).toBe(before);
});

it("asks again soon after a message, but not for the channel that is open", async () => {
  const host = installFakeHost();
  const { result } = renderHook(useUnreadCounts);
  await waitFor(() => expect(result.current.channelUnreads).toEqual({ lab: 2, office: 1 }));
  act(() => result.current.markChannelRead("lab"));
  // Lab was read during question 1, so question 2 may show it again. Both messages fall within one
  // wait and share one load, which makes two requests for the counts in all.
  unreads = { json: { unreads: { lab: 1, orders: 4 } } };
  act(() => host.push("onChannelEvent", { type: "message", slug: "lab" }));
  act(() => host.push("onChannelEvent", { type: "message", slug: "orders" }));
  await waitFor(() => expect(result.current.channelUnreads).toEqual({ lab: 1, orders: 4 }));
  expect(engine.requests.filter(({ path }) => path.endsWith("channel-unreads"))).toHaveLength(2);
});

it("does not bring back what was read while an answer was on its way", async () => {
  const host = installFakeHost();
  const { result } = renderHook(useUnreadCounts);
  await waitFor(() => expect(result.current.channelUnreads).toEqual({ lab: 2, office: 1 }));
  await waitFor(() => expect(result.current.activityUnread).toBe(7));

  // The reading happens inside the engine's answer, when the question already has its number.
  // Lab's count and the 8 for the activity are therefore dropped, while orders, which nobody read,
  // comes through.
  engine.answer(({ path }) => {
    emit("lab", false);
    act(() => window.dispatchEvent(new CustomEvent("qor:activity-read")));
    return { json: path.endsWith("/activity/unread") ? { unread: 8 } : { unreads: { lab: 2, orders: 4 } } };
  });
  act(() => host.push("onChannelEvent", { type: "message", slug: "orders" }));
  await waitFor(() => expect(result.current.channelUnreads).toEqual({ orders: 4 }));
  expect(result.current.activityUnread).toBe(0);
});

it("takes the host's counts when the engine does not answer", async () => {
  unreads = { status: 500 };
  installFakeHost({ getUnreadCounts: async () => ({ lab: 3 }) });
  const { result } = renderHook(useUnreadCounts);
  await waitFor(() => expect(result.current.channelUnreads).toEqual({ lab: 3 }));
});
