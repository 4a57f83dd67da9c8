/*
 * Offers the notification levels of a channel behind a bell button. Level, choice and rereading
 * all come from useNotificationLevel, while this component keeps just the open state. The bell is
 * crossed out while the level is "mute".
 */
import { IconButton, Menu } from "@core";
import { Bell, BellOff } from "lucide-react";
import { useRef, useState } from "react";
import type { Channel } from "../record";
import { notificationLevelItems } from "./notification-level";
import { useNotificationLevel } from "./use-notification-level";

/** Chooses what the channel on screen notifies about. */
export function NotificationLevelMenu({ channel }: { channel: Pick<Channel, "slug"> }) {
  // The menu needs the element itself as its anchor and as the place focus returns to, hence the
  // check of `current` before it is rendered.
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const { level, choose, refresh } = useNotificationLevel(channel.slug);
  const toggle = async () => {
    // Another window or the channel's details may have changed it.
    if (!isOpen) await refresh();
    // Runs after the reread when opening, so the menu appears with the stored level checked;
    // closing does not wait for anything.
    setOpen(!isOpen);
  };
  return (
    <>
      <IconButton
        ref={button}
        icon={level === "mute" ? BellOff : Bell}
        label="Notification preferences"
        tooltipPlacement="bottom-center"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        data-notif-trigger=""
        onClick={() => void toggle()}
      />
      {isOpen && button.current && (
        <Menu
          label="Notification preferences"
          anchor={button.current}
          placement="bottom-end"
          returnFocusTo={button.current}
          ignoreSelector="[data-notif-trigger]"
          onClose={() => setOpen(false)}
          items={notificationLevelItems(level, choose)}
        />
      )}
    </>
  );
}
