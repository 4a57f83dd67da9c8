import { bridge, changeShared, fetchShared, invalidate, sharedQuery, useLoaded } from "@core";
import type { NotifPrefRow } from "@shared/bridge";
import { useCallback } from "react";
import { type NotificationLevel, notificationLevelFromPrefs, setChannelNotificationLevel } from "./notification-level";

/** What the host has stored for all channels: the same in the bell, the menus, the details and the sidebar. */
const NOTIFICATION_PREFS = sharedQuery(
  "notification preferences",
  async (_: "all"): Promise<readonly NotifPrefRow[]> => (await bridge()?.getNotifPrefs?.()) ?? [],
);

const rowOf = (rows: readonly NotifPrefRow[] | undefined, slug: string) =>
  rows?.find(({ channel_slug }) => channel_slug === slug);

function withLevel(rows: readonly NotifPrefRow[], slug: string, level: NotificationLevel): readonly NotifPrefRow[] {
  const before = rowOf(rows, slug) ?? {
    channel_slug: slug,
    channel_name: null,
    muted: 0,
    mention_only: 0,
    updated_at: 0,
  };
  const mentionOnly = level === "mute" ? before.mention_only : Number(level === "mentions");
  const row = { ...before, muted: Number(level === "mute"), mention_only: mentionOnly };
  return [...rows.filter((other) => other.channel_slug !== slug), row];
}

/** Shows at once; when it cannot be stored, what is stored shows again. */
async function chooseLevel(slug: string, level: NotificationLevel): Promise<void> {
  changeShared(NOTIFICATION_PREFS, "all", (rows) => withLevel(rows, slug, level));
  await setChannelNotificationLevel(slug, level).catch(() => undefined);
  invalidate(NOTIFICATION_PREFS);
}

/** Unmuting brings back the choice between all messages and mentions. */
export async function setChannelMuted(slug: string, muted: boolean): Promise<void> {
  const rows = await fetchShared(NOTIFICATION_PREFS, "all").catch(() => []);
  const mentionOnly = rowOf(rows, slug)?.mention_only === 1;
  await chooseLevel(slug, muted ? "mute" : mentionOnly ? "mentions" : "all");
}

/** What a channel notifies about. */
export function useNotificationLevel(slug: string) {
  const { value: rows, reload } = useLoaded("all", NOTIFICATION_PREFS);
  const refresh = useCallback(() => reload({ quiet: true }), [reload]);
  const choose = (next: NotificationLevel) => void chooseLevel(slug, next);
  return { level: notificationLevelFromPrefs(rowOf(rows, slug)), choose, refresh };
}

/** The channels that the user does not want to see. */
export function useMutedChannels(): ReadonlySet<string> {
  const { value: rows = [] } = useLoaded("all", NOTIFICATION_PREFS);
  return new Set(rows.flatMap(({ channel_slug, muted }) => (muted ? channel_slug : [])));
}
