/*
 * Drives the view context store through its public functions, first for the labels and ids it
 * accepts, then for dismissal. The cases build on each other within a test, so the order of the
 * calls matters.
 */
import { clearUserAuth } from "@core";
import { beforeEach, expect, it, vi } from "vitest";
import {
  currentViewContext,
  dismissViewContext,
  getViewContextIds,
  setViewContext,
  subscribeViewContext,
  viewContextForChannel,
  viewContextForChannelList,
  viewContextForTask,
} from ".";

// The store is shared by the whole module; setting null also drops a dismissal left by the test
// before.
beforeEach(() => setViewContext(null));
const firmware = { slug: "firmware", name: "firmware" };

it("names what the user looks at, and drops ids of another form", () => {
  viewContextForChannel({ slug: "firm.ware", name: "x" });
  viewContextForTask({ id: "-1234567", title: "x" });
  expect(currentViewContext()).toBeNull();
  viewContextForChannel({ slug: "dm_1", name: "Ines", isDm: true }, { threadId: "m1", threadText: "frost\n tonight" });
  expect(currentViewContext()).toMatchObject({ primary: "Direct message", detail: "thread: frost tonight" });
  // A thread is open in this channel, so the list is ignored.
  viewContextForChannelList("dm_1", { id: "lst_1", name: "Masts" });
  expect(getViewContextIds()).toEqual({ channelSlug: "dm_1", threadId: "m1" });
  viewContextForChannel({ slug: "long", name: "x".repeat(50) });
  // 50 characters are cut to 39 and an ellipsis, 40 in all; the "#" is added afterwards.
  expect(currentViewContext()?.primary).toBe(`#${"x".repeat(39)}…`);
  viewContextForChannelList("long", { id: "lst_1", name: "Masts" });
  expect(currentViewContext()).toMatchObject({ ids: { listId: "lst_1" }, detail: "list: Masts" });
});

it("keeps to itself what the user took back, until they look at something else", () => {
  const listener = vi.fn();
  const unsubscribe = subscribeViewContext(listener);
  viewContextForChannel(firmware);
  viewContextForChannel(firmware);
  expect(listener).toHaveBeenCalledTimes(1);
  dismissViewContext();
  // Only the label differs, so the key and the dismissal stay. The thread below makes a new key
  // and ends it.
  viewContextForChannel({ ...firmware, name: "Firmware" });
  expect(getViewContextIds()).toBeNull();
  viewContextForChannel(firmware, { threadId: "m1" });
  expect(getViewContextIds()).toEqual({ channelSlug: "firmware", threadId: "m1" });
  clearUserAuth();
  expect(getViewContextIds()).toBeNull();
  unsubscribe();
});
