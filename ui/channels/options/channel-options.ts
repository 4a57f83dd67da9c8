/*
 * Builds the list of actions for one channel as plain menu items, which both the button's menu and
 * the classic menu render. Callers pass in the handlers and the copy function, so nothing here
 * holds state. Which items appear depends on whether it is a direct conversation, whether settings
 * may be edited and whether a leave handler was given.
 */
import { askConfirm, type MenuItem, placeLink } from "@core";
import { Hash, Info, Link, Lock, LogOut, Settings } from "lucide-react";
import type { Channel } from "../record";

export interface ChannelOptionsProps {
  channel: Pick<Channel, "slug" | "name" | "is_private">;
  isDm: boolean;
  onOpenDetails: () => void;
  onEditSettings: () => void;
  /** Absent for those who are no members. */
  onLeave?: () => unknown;
  /** False leaves the settings out. */
  canEditSettings?: boolean;
}

export type CopiedPart = "name" | "link";

export interface ChannelOptionActions extends ChannelOptionsProps {
  copy: (part: CopiedPart, text: string) => void;
}

/** Asks first. */
async function askToLeaveChannel({ name }: Pick<Channel, "name">, onLeave: (() => unknown) | undefined) {
  // Waits for the answer before anything happens; a refusal ends here without calling onLeave.
  const isSure = await askConfirm({
    variant: "destructive",
    title: `Leave #${name}?`,
    message:
      "You'll no longer receive messages from this channel. You can rejoin if the channel is public or you're invited back.",
    confirmLabel: "Leave channel",
  });
  if (isSure) await onLeave?.();
}

/** What can be done with the channel on screen. */
export function channelOptionsItems(options: ChannelOptionActions): MenuItem[] {
  const { channel, isDm, onOpenDetails, onEditSettings, onLeave, canEditSettings, copy } = options;
  const { slug, name, is_private } = channel;
  // These three are present for every channel and in this order. The classic menu inserts its
  // levels by position after them and recognises the two copy items by their keys.
  const items: MenuItem[] = [
    {
      key: "details",
      label: isDm ? "Conversation details" : "Channel details",
      icon: Info,
      onSelect: onOpenDetails,
    },
    { key: "copy-name", label: "Copy name", icon: is_private ? Lock : Hash, onSelect: () => copy("name", name) },
    {
      key: "copy-link",
      label: "Copy link",
      icon: Link,
      onSelect: () => copy("link", placeLink({ kind: "channel", slug })),
    },
  ];
  if (isDm) return items;
  // Compared with false on purpose: a caller that leaves the flag out gets the settings item.
  if (canEditSettings !== false) {
    items.push({
      key: "settings",
      label: "Edit settings",
      icon: Settings,
      separatorBefore: true,
      onSelect: onEditSettings,
    });
  }
  if (onLeave) {
    items.push({
      key: "leave",
      label: "Leave channel",
      icon: LogOut,
      danger: true,
      separatorBefore: true,
      // The promise is dropped with void because a menu item's handler has no use for it.
      onSelect: () => void askToLeaveChannel(channel, onLeave),
    });
  }
  return items;
}
