/*
 * Translates between the host's two stored flags, muted and mention-only, and the one level that
 * the interface shows, and turns the levels into radio menu items. Reading goes through
 * notificationLevelFromPrefs, writing through setChannelNotificationLevel.
 */
import { bridge, type MenuItem } from "@core";
import type { NotifPrefRow } from "@shared/bridge";

const NOTIFICATION_LEVELS = ["all", "mentions", "mute"] as const;
/** What a channel may notify about. */
export type NotificationLevel = (typeof NOTIFICATION_LEVELS)[number];

export const NOTIFICATION_LEVEL_OPTIONS: readonly { value: NotificationLevel; label: string }[] = [
  { value: "all", label: "All new posts" },
  { value: "mentions", label: "Just mentions" },
  { value: "mute", label: "Mute and hide" },
];

/** The same in the classic menu and in the channel's details. */
export const PLAIN_LEVEL_OPTIONS: readonly { value: NotificationLevel; label: string }[] = [
  { value: "all", label: "All new messages" },
  { value: "mentions", label: "Mentions only" },
  { value: "mute", label: "Mute channel" },
];

export function notificationLevelFromPrefs(
  row: Pick<NotifPrefRow, "muted" | "mention_only"> | undefined,
): NotificationLevel {
  // Muted wins over mention-only, so a row with both set reads as "mute". A channel without a row
  // counts as "all".
  if (row?.muted) return "mute";
  return row?.mention_only ? "mentions" : "all";
}

/** Muting leaves the choice between all messages and mentions as it was. */
export async function setChannelNotificationLevel(slug: string, level: NotificationLevel): Promise<void> {
  // The muted flag is written first, and a rejection here leaves the other flag untouched. For
  // "mentions" the calls are muted false, then mention-only true; for "mute" there is just the
  // first, with true.
  await bridge()?.setChannelMuted?.(slug, level === "mute");
  if (level !== "mute") await bridge()?.setChannelMentionOnly?.(slug, level === "mentions");
}

export const notificationLevelItems = (
  level: NotificationLevel,
  choose: (level: NotificationLevel) => void,
  options = NOTIFICATION_LEVEL_OPTIONS,
): MenuItem[] =>
  options.map(({ value, label }, place) => ({
    key: value,
    label,
    role: "menuitemradio",
    checked: value === level,
    captionBefore: place === 0 ? "Notify me about" : undefined,
    onSelect: () => choose(value),
  }));
