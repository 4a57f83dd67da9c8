/*
 * Tests the notification level from stored flags to hook and back, and which keys the channel
 * options offer. The hook runs against a fake host whose row is an object the test can inspect, so
 * each case can compare what is shown with what was stored.
 */
import type { NotifPrefRow } from "@shared/bridge";
import { act, renderHook, waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { channelOptionsItems, notificationLevelFromPrefs, useNotificationLevel } from ".";

it.each([
  [undefined, "all"],
  [{ muted: 0, mention_only: 1 }, "mentions"],
  [{ muted: 1, mention_only: 1 }, "mute"],
])("stored flags %j mean %s", (row, level) => {
  expect(notificationLevelFromPrefs(row)).toBe(level);
});

/** A host that keeps the two flags of one channel. */
function openLevel({ refuses = false } = {}) {
  // Starts with both flags set, so the first level read is "mute" and a remembered mention-only
  // choice lies underneath it.
  const row: NotifPrefRow = { channel_slug: "lab", channel_name: null, muted: 1, mention_only: 1, updated_at: 0 };
  const store = (flag: "muted" | "mention_only") => async (_slug: string, on: boolean) => {
    // Throws before the row is touched, so a refusing host still returns the original flags when
    // it is read again.
    if (refuses) throw new Error("The store is read-only");
    row[flag] = Number(on);
    return { ok: true as const };
  };
  installFakeHost({
    getNotifPrefs: async () => [row],
    setChannelMuted: store("muted"),
    setChannelMentionOnly: store("mention_only"),
  });
  const { result } = renderHook(() => useNotificationLevel("lab"));
  return { row, result };
}

it("stores a level as the host's two flags, and leaves one of them while a channel is muted", async () => {
  const { row, result } = openLevel();
  await waitFor(() => expect(result.current.level).toBe("mute"));
  const choose = async (level: "all" | "mentions" | "mute") => {
    // The async act lets the writes and the reread settle before the level and the flags are
    // compared.
    await act(async () => result.current.choose(level));
    return [result.current.level, row.muted, row.mention_only];
  };
  expect(await choose("all")).toEqual(["all", 0, 0]);
  expect(await choose("mentions")).toEqual(["mentions", 0, 1]);
  // Coming from "mentions", muting raises the first flag and leaves mention-only at 1. That
  // remembered 1 is what unmuting later goes by.
  expect(await choose("mute")).toEqual(["mute", 1, 1]);
});

it("shows what is stored again when a level could not be", async () => {
  const { result } = openLevel({ refuses: true });
  await waitFor(() => expect(result.current.level).toBe("mute"));
  // A synchronous act, so that the next line sees the level that was shown at once, before the
  // refusal has been dealt with. The later wait then sees "mute" return from the unchanged row.
  act(() => result.current.choose("all"));
  expect(result.current.level).toBe("all");
  await waitFor(() => expect(result.current.level).toBe("mute"));
});

// Each row overrides one of the defaults below, which describe a member who may edit a channel.
// The first shows that a direct conversation gets neither settings nor leave, although a leave
// handler is given.
it.each([
  [{ isDm: true }, ["details", "copy-name", "copy-link"]],
  [{ canEditSettings: false }, ["details", "copy-name", "copy-link", "leave"]],
  [{ onLeave: undefined }, ["details", "copy-name", "copy-link", "settings"]],
])("a menu with %j offers %j", (options, keys) => {
  const items = channelOptionsItems({
    channel: { slug: "lab", name: "Lab" },
    isDm: false,
    onOpenDetails: vi.fn(),
    onEditSettings: vi.fn(),
    onLeave: vi.fn(),
    copy: vi.fn(),
    ...options,
  });
  expect(items.map(({ key }) => key)).toEqual(keys);
});
