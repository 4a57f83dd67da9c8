/*
 * Builds the menu of one channel as plain data, with labels and icons that follow its state.
 * Pinning and copying the link are on offer for every channel. Muting and leaving need membership,
 * and marking as read needs something unread as well.
 */
import type { MenuItem } from "@core";
import { Bell, BellOff, Link, LogOut, MailOpen, Pin, PinOff } from "lucide-react";

export interface ChannelContextMenuOptions {
  joined: boolean;
  unread: boolean;
  pinned: boolean;
  muted: boolean;
  onMarkRead: () => void;
  onTogglePin: () => void;
  onToggleMute: () => void;
  onCopyLink: () => void;
  onLeave: () => void;
}

/** What can be done with a channel of the sidebar. */
export function ChannelContextMenu(options: ChannelContextMenuOptions): MenuItem[] {
  const { joined, unread, pinned, muted, onMarkRead, onTogglePin, onToggleMute, onCopyLink, onLeave } = options;
  const entries: (MenuItem & { shown: boolean })[] = [
    { key: "read", label: "Mark as read", icon: MailOpen, shown: joined && unread, onSelect: onMarkRead },
    {
      key: "pin",
      label: pinned ? "Unpin from top" : "Pin to top",
      icon: pinned ? PinOff : Pin,
      shown: true,
      onSelect: onTogglePin,
    },
    {
      key: "mute",
      label: muted ? "Unmute channel" : "Mute channel",
      icon: muted ? Bell : BellOff,
      shown: joined,
      onSelect: onToggleMute,
    },
    { key: "link", label: "Copy link", icon: Link, shown: true, onSelect: onCopyLink },
    {
      key: "leave",
      label: "Leave channel",
      icon: LogOut,
      danger: true,
      separatorBefore: true,
      shown: joined,
      onSelect: onLeave,
    },
  ];
  // Takes `shown` off again, so that the result holds plain menu items. For a channel that is not
  // joined, "pin" and "link" are left, in that order.
  return entries.filter(({ shown }) => shown).map(({ shown: _shown, ...item }) => item);
}
