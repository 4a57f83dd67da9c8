/*
 * Draws a thread's heading with a bell for following and a menu of actions. Both act through the
 * same toggle and callbacks from the caller, so this component holds only the state of its menu.
 */
import { Icon, IconButton, Menu, useMenuButton } from "@core";
import { Bell, BellRing, Ellipsis, Hash, Link } from "lucide-react";
import type { ThreadFollow } from "./use-thread-follow";

export interface ThreadHeaderProps {
  place?: string;
  follow: ThreadFollow;
  /** False while the root is not sent: it has no link yet. */
  canCopyLink: boolean;
  linkCopied: boolean;
  onCopyLink: () => void;
}

/** The head of a thread's pane, between its ways out. */
export function ThreadHeader({ place, follow, canCopyLink, linkCopied, onCopyLink }: ThreadHeaderProps) {
  // While following is null, neither the bell nor the menu's entry is shown.
  const { following, pending, toggle } = follow;
  const { button, menu } = useMenuButton();
  // The follow entry names what a click will do, so its icons are the reverse of the bell's, which
  // shows the present state. A followed thread has BellRing on the button and Bell beside
  // "Unfollow thread".
  const actions = [
    { key: "copy", label: "Copy link to thread", icon: Link, disabled: !canCopyLink, onSelect: onCopyLink },
    ...(following === null
      ? []
      : [
          {
            key: "follow",
            label: following ? "Unfollow thread" : "Follow thread",
            icon: following ? Bell : BellRing,
            disabled: pending,
            onSelect: toggle,
          },
        ]),
  ];
  return (
    <>
      <h2>Thread</h2>
      <span className="meta grow cut pane-sub">
        {place && <Icon icon={Hash} size="sm" />}
        {place}
      </span>
      {following !== null && (
        <IconButton
          icon={following ? BellRing : Bell}
          label="Follow thread"
          tooltip={following ? "Following. Click to unfollow" : "Follow thread"}
          aria-pressed={following}
          busy={pending}
          onClick={toggle}
        />
      )}
      <IconButton
        icon={Ellipsis}
        label="Thread actions"
        tooltip={linkCopied ? "Link copied!" : "Thread actions"}
        {...button}
      />
      {menu && <Menu label="Thread actions" placement="bottom-end" items={actions} {...menu} />}
    </>
  );
}
