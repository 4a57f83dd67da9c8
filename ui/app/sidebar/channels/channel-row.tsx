/*
 * Draws one channel as a sidebar row, with its unread count or, when there is none, the number of
 * members among its actions. State comes in as props that `memo` can compare, while the handlers
 * are read from the `actions` box at the time of the click, so a row that was not drawn again
 * still calls the latest ones. The menu belongs to the list; the row only hands its slug to
 * `controls` as the menu's id.
 */
import { countBadgeText, Icon, mergeClassNames, type Pins, type RowMenuControls } from "@core";
import { Hash, Lock, Users } from "lucide-react";
import { memo, type RefObject } from "react";
import { type Channel, isMember } from "../../../channels";
import { NeedsYouMark } from "../rows/needs-you-mark";
import { MoreActionsButton, PinButton } from "../rows/row-buttons";
import { SidebarRow } from "../rows/sidebar-row";

/** A channel as the sidebar lists it. */
export interface SidebarChannel extends Channel {
  /**
   * May be absent; the row then shows 0.
   */
  member_count?: number;
}

export interface ChannelRowActions {
  onOpen: (channel: SidebarChannel) => void;
  pins: Pins;
}

export interface ChannelRowProps {
  /**
   * Compared by reference: a new object with the same content draws the row again.
   */
  channel: SidebarChannel;
  unread: number;
  active: boolean;
  pinned: boolean;
  needsYou: boolean;
  isMenuOpen: boolean;
  controls: RowMenuControls;
  /** The list's latest, in a box that stays the same: a row is not drawn again for them. */
  actions: RefObject<ChannelRowActions>;
}

/** Drawn again only when something about this one channel changes: there may be a thousand. */
export const ChannelRow = memo(function ChannelRow(props: ChannelRowProps) {
  const { channel, unread, active, pinned, needsYou, isMenuOpen, controls, actions } = props;
  const { slug, name, is_private, member_count = 0 } = channel;
  const joined = isMember(channel);
  // Decides between badge and member count: with 12 unread the row shows the badge, and the
  // members are left out.
  const isUnread = unread > 0;
  return (
    <SidebarRow
      icon={is_private ? Lock : Hash}
      label={<span title={joined ? name : `${name} - join to chat`}>{name}</span>}
      className={mergeClassNames(!joined && "notmember", pinned && "pinned")}
      aria-label={isUnread ? `${name}, ${unread} unread` : name}
      active={active}
      unread={isUnread}
      trailing={
        <>
          {needsYou && <NeedsYouMark />}
          {isUnread && <span className="count">{countBadgeText(unread)}</span>}
        </>
      }
      actions={() => (
        <>
          {!isUnread && (
            <span className="members meta">
              <Icon icon={Users} size="sm" />
              {member_count}
            </span>
          )}
          <PinButton name={name} pinned={pinned} tabStop={false} onToggle={() => actions.current.pins.toggle(slug)} />
          <MoreActionsButton id={slug} name={name} open={isMenuOpen} controls={controls} />
        </>
      )}
      onClick={() => actions.current.onOpen(channel)}
      {...controls.onRow(slug)}
    />
  );
});
