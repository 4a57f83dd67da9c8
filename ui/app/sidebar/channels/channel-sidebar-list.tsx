/*
 * Lists the channels, folds muted ones behind a button, and runs the row menu, the question before
 * leaving and the toasts. Filtering and sorting come first, and the muted ones are split off from
 * that result, so both parts keep its order. One menu serves all rows: `useRowMenu` holds the slug
 * it is open for. Leaving goes from the menu through the `leaving` state to the dialog, and only a
 * confirmed answer sends the request.
 */
import {
  ConfirmDialog,
  countBadgeText,
  Icon,
  Menu,
  type OpenRowMenu,
  type Pins,
  placeLink,
  ROW_MENU_TRIGGER,
  type SidebarPrefs,
  showToast,
  useLatest,
  useRowMenu,
} from "@core";
import { BellOff } from "lucide-react";
import { useState } from "react";
import {
  isMember,
  leaveChannelMembership,
  markChannelActivityRead,
  setChannelMuted,
  useChannelOnScreen,
  useMutedChannels,
} from "../../../channels";
import { useProjectsNeedingYou } from "../../../code";
import { sidebarFilterSort } from "../rows/sidebar-filter-sort";
import { ChannelContextMenu } from "./channel-context-menu";
import { ChannelRow, type SidebarChannel } from "./channel-row";

const SAID_MS = 2500;

export interface ChannelSidebarListProps {
  channels: readonly SidebarChannel[];
  pins: Pins;
  /**
   * By slug; a channel without an entry counts as 0.
   */
  unreads: Readonly<Record<string, number>>;
  prefs: SidebarPrefs;
  activeSlug: string | null;
  /**
   * While this is null, confirming a leave only closes the dialog.
   */
  userId: string | null;
  onOpen: (channel: SidebarChannel) => void;
  onMarkRead: (slug: string) => void;
}

/** The channels of the sidebar, and what can be done with each. */
export function ChannelSidebarList(props: ChannelSidebarListProps) {
  const { channels, pins, unreads, prefs, activeSlug, userId, onMarkRead } = props;
  const needingYou = useProjectsNeedingYou();
  const muted = useMutedChannels();
  // Kept apart from `activeSlug`: this one silences the unread count, while the active slug
  // highlights the row and keeps a muted channel in sight.
  const onScreen = useChannelOnScreen();
  const [showsMuted, setShowsMuted] = useState(false);
  const { menu, controls } = useRowMenu();
  const [leaving, setLeaving] = useState<SidebarChannel | null>(null);

  const actions = useLatest(props);

  /** Counts of a channel that the user is not in are not theirs, and nothing is new where they are looking. */
  const unreadOf = (channel: SidebarChannel) =>
    isMember(channel) && channel.slug !== onScreen ? (unreads[channel.slug] ?? 0) : 0;

  // No channels at all is a different case from a filter that leaves none, which gets its own note
  // below.
  if (channels.length === 0) return <p className="side-note">No channels yet</p>;
  const shown = sidebarFilterSort(
    channels,
    (channel) => ({
      name: channel.name,
      unread: unreadOf(channel),
      pinned: pins.has(channel.slug),
      active: channel.slug === activeSlug,
    }),
    prefs,
  );
  /** Out of sight until somebody asks for them, but for the one that is open and those that are pinned. */
  const isHidden = ({ slug }: SidebarChannel) => muted.has(slug) && slug !== activeSlug && !pins.has(slug);
  // Taken from `shown`, so a muted channel that the filter drops is not counted on the button
  // either.
  const hidden = shown.filter(isHidden);
  // Summed only while folded, as unfolded rows show their own counts. Two hidden channels with 3
  // and 4 unread give 7; opening them gives 0, which takes the badge away.
  const hiddenUnread = showsMuted ? 0 : hidden.reduce((sum, channel) => sum + unreadOf(channel), 0);
  // Undefined once the channel has gone from the list; the menu is then not drawn, even though
  // `menu` is still set.
  const menuChannel = channels.find(({ slug }) => slug === menu?.id);

  const row = (channel: SidebarChannel) => (
    <ChannelRow
      key={channel.id}
      channel={channel}
      unread={unreadOf(channel)}
      active={channel.slug === activeSlug}
      pinned={pins.has(channel.slug)}
      needsYou={needingYou.has(channel.id)}
      isMenuOpen={menu?.id === channel.slug}
      controls={controls}
      actions={actions}
    />
  );

  const leave = () => {
    // Closes the dialog at once. The lines below still see the channel, because `leaving` is the
    // value of this render.
    setLeaving(null);
    if (!leaving || !userId) return;
    // Takes nothing off the list itself: the row stays until `channels` comes without it, so a
    // failure needs no undoing.
    void leaveChannelMembership(leaving.slug, userId).then((left) => {
      if (!left) showToast("Could not leave channel - try again later", { tone: "danger", durationMs: SAID_MS });
    });
  };

  return (
    <>
      {shown.length === 0 && <p className="side-note">No unread channels</p>}
      {shown.filter((channel) => !isHidden(channel)).map(row)}
      {hidden.length > 0 && (
        <button
          type="button"
          className="row notmember"
          aria-expanded={showsMuted}
          aria-label={hiddenUnread > 0 ? `${hidden.length} muted, ${hiddenUnread} unread` : undefined}
          onClick={() => setShowsMuted(!showsMuted)}
        >
          <Icon icon={BellOff} />
          <span className="grow">{hidden.length} muted</span>
          {/* The rail counts them, too. */}
          {hiddenUnread > 0 && <span className="count">{countBadgeText(hiddenUnread)}</span>}
        </button>
      )}
      {showsMuted && hidden.map(row)}
      {menu && menuChannel && (
        <ChannelMenu
          key={menuChannel.slug}
          channel={menuChannel}
          menu={menu}
          unread={unreadOf(menuChannel) > 0}
          pinned={pins.has(menuChannel.slug)}
          onMarkRead={onMarkRead}
          onTogglePin={pins.toggle}
          onLeave={() => setLeaving(menuChannel)}
          onClose={controls.close}
        />
      )}
      <ConfirmDialog
        open={leaving !== null}
        variant="destructive"
        title={`Leave #${leaving?.name}?`}
        message="You'll no longer receive messages from this channel. You can rejoin if the channel is public or you're invited back."
        confirmLabel="Leave channel"
        onConfirm={leave}
        onCancel={() => setLeaving(null)}
      />
    </>
  );
}

interface ChannelMenuProps {
  channel: SidebarChannel;
  menu: OpenRowMenu;
  unread: boolean;
  pinned: boolean;
  onMarkRead: (slug: string) => void;
  onTogglePin: (slug: string) => void;
  onLeave: () => void;
  onClose: () => void;
}

/**
 * Binds the slug to the callbacks and turns the channel's state into menu items. It is keyed by
 * slug, so the menu of another channel starts anew.
 */
function ChannelMenu(props: ChannelMenuProps) {
  const { channel, menu, unread, pinned, onMarkRead, onTogglePin, onLeave, onClose } = props;
  const { slug } = channel;
  const muted = useMutedChannels().has(slug);
  // Called as a plain function, not drawn as an element: it returns data and uses no hooks.
  const items = ChannelContextMenu({
    joined: isMember(channel),
    unread,
    pinned,
    muted,
    // The parent is told first; the channel's activity is then marked by a call of its own, which
    // nobody waits for.
    onMarkRead() {
      onMarkRead(slug);
      void markChannelActivityRead(slug);
    },
    onTogglePin: () => onTogglePin(slug),
    // Sends the opposite of the state that the label was drawn from: "Unmute channel" passes
    // false.
    onToggleMute: () => void setChannelMuted(slug, !muted),
    onCopyLink: () => copyLink(slug),
    onLeave,
  });
  return (
    <Menu
      label="Channel actions"
      anchor={menu.anchor}
      returnFocusTo={menu.opener}
      ignoreSelector={ROW_MENU_TRIGGER}
      items={items}
      onClose={onClose}
    />
  );
}

/**
 * Tells of success only once the clipboard has taken the link. Where `navigator.clipboard` is
 * missing, as outside a secure context, `?.` skips the whole chain, `then` included, and no toast
 * appears.
 */
function copyLink(slug: string): void {
  // A clipboard that refuses leaves everything as it was.
  navigator.clipboard?.writeText(placeLink({ kind: "channel", slug })).then(
    () => showToast("Link copied", { tone: "ok", durationMs: SAID_MS }),
    () => undefined,
  );
}
