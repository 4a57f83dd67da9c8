/*
 * Draws the sidebar from the model's lists and unread counts, with one filter setting applied
 * throughout. Clicks go back as calls on the shell, to openPlace, or to openDialog for dialogs
 * that the shell draws beside the sidebar. A list that is null has not loaded and gets a pending
 * row, which is not the same as an empty list.
 */
import {
  Avatar,
  commandKeys,
  countBadgeText,
  Icon,
  IconButton,
  Kbd,
  openPlace,
  Row,
  type SidebarPrefs,
  Tooltip,
  useKeptFocus,
  usePins,
  useSidebarPrefs,
} from "@core";
import type { UserData } from "@shared/bridge";
import { Bell, LogOut, Plus, Search } from "lucide-react";
import { useState } from "react";
import {
  ChannelSidebarList,
  moveByArrows,
  QuickLinks,
  SidebarSectionHeader,
  sectionHead,
  sidebarFilterSort,
} from "../../sidebar";
import { type AccountActions, openPalette, SidebarFilterMenu } from "../chrome";
import { directMessageName } from "../model/channel-lists";
import { AgentSections } from "./agent-sections";
import { ListPending } from "./list-pending";
import type { ShellDialog } from "./shell-dialogs";
import type { NewLookModel } from "./use-new-look-model";

/**
 * The cut comes after filtering and sorting: of 14 matching conversations the first 10 in sorted
 * order get a row, while the header still counts the whole list.
 */
const MOST_DIRECT_MESSAGES = 10;

export interface ShellSidebarProps {
  model: NewLookModel;
  user: UserData | null;
  account: AccountActions;
  draftCount: number;
  /**
   * Takes no null: the sidebar can open a dialog but not close one.
   */
  openDialog: (dialog: ShellDialog) => void;
}

/**
 * While no user is known the row at the bottom is left out and the channel list gets null for the
 * user's id.
 */
export function ShellSidebar({ model, user, account, draftCount, openDialog }: ShellSidebarProps) {
  const { shell, lists, channels, dms, channelUnreads, activityUnread, onChannelRead } = model;
  const { view, channel } = shell.selection;
  // The same preferences go to the agent sections, the direct messages and the channels, so one
  // change in the filter menu reaches all three.
  const [prefs, setPrefs] = useSidebarPrefs();
  // These pins are for channels alone; direct messages are handed to the filter as not pinned.
  const pins = usePins("channel");
  // Both groups start open. The folding lives in this component, so it is forgotten whenever a
  // wide screen takes the sidebar away.
  const [dmsOpen, setDmsOpen] = useState(true);
  const [channelsOpen, setChannelsOpen] = useState(true);
  const sections = useKeptFocus<HTMLDivElement>(sectionHead);
  // A row is marked as open just while the "channels" view is on screen: with view "drafts" and
  // channel "mast" selected this is null, and no row is lit.
  const activeSlug = view === "channels" ? (channel?.channel.slug ?? null) : null;
  // Serves both the quick link for directories and the button under the channels.
  const browse = () => openPlace({ kind: "channel-directory" });

  return (
    <aside className="sidebar narrow" aria-label="Conversations">
      <header className="side-head">
        <h1>Tamberlyn</h1>
        <span className="meta grow cut">Team Workspace</span>
        <SidebarFilterMenu prefs={prefs} onChange={setPrefs} />
      </header>
      <Tooltip label={`Search (${commandKeys("K")})`} placement="bottom-center">
        <button type="button" className="find" aria-label="Search…" onClick={openPalette}>
          <Icon icon={Search} size="sm" />
          <span className="grow">Search…</span>
          <Kbd>{commandKeys("K")}</Kbd>
        </button>
      </Tooltip>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its lines take the focus */}
      <div ref={sections} className="side-scroll scroll" onKeyDown={moveByArrows}>
        <QuickLinks
          draftsActive={view === "drafts"}
          directoriesActive={false}
          activityUnread={activityUnread}
          drafts={draftCount}
          onThreads={() => shell.openActivity("threads")}
          onDrafts={() => shell.openViewAlone("drafts")}
          onDirectories={browse}
          onLater={() => openPlace({ kind: "later" })}
          onScheduled={() => openPlace({ kind: "scheduled" })}
        />
        <AgentSections model={model} prefs={prefs} />
        <div className="side-group">
          <SidebarSectionHeader
            label="Direct Messages"
            count={dms?.length}
            open={dmsOpen}
            onToggle={() => setDmsOpen(!dmsOpen)}
            onAdd={() => openDialog("new-message")}
            addTitle="New message"
            dataKey="dms"
          />
          {dmsOpen && <DirectMessageRows model={model} activeSlug={activeSlug} prefs={prefs} />}
        </div>
        <div className="side-group">
          <SidebarSectionHeader
            label="Channels"
            count={channels?.length}
            open={channelsOpen}
            onToggle={() => setChannelsOpen(!channelsOpen)}
            onAdd={() => openDialog("create-channel")}
            addTitle="Create channel"
            dataKey="channels"
          />
          {channelsOpen && (
            <>
              {channels ? (
                <ChannelSidebarList
                  channels={channels}
                  pins={pins}
                  unreads={channelUnreads}
                  prefs={prefs}
                  activeSlug={activeSlug}
                  userId={user?.id ?? null}
                  onOpen={shell.openChannel}
                  onMarkRead={onChannelRead}
                />
              ) : (
                <ListPending list={lists.channels} />
              )}
              <button type="button" className="row notmember" onClick={browse}>
                <Icon icon={Plus} />
                <span className="grow">Browse channels</span>
              </button>
            </>
          )}
        </div>
      </div>
      {user && <UserRow user={user} account={account} />}
    </aside>
  );
}

interface DirectMessageRowsProps {
  model: NewLookModel;
  /**
   * Null means that no row is active and so none has its unread count hidden.
   */
  activeSlug: string | null;
  prefs: SidebarPrefs;
}

/**
 * Tells three kinds of emptiness apart: a list that has not loaded, a user without direct
 * messages, and a filter that left nothing over.
 */
function DirectMessageRows({ model, activeSlug, prefs }: DirectMessageRowsProps) {
  const { shell, lists, dms, channelUnreads: unreads } = model;
  if (!dms) return <ListPending list={lists.dms} />;
  if (dms.length === 0) return <p className="row faint">No direct messages yet</p>;
  // The callback gives the shared filter the fields it works with. It reports the real unread
  // count even for the open conversation; that count is hidden later, when the row is drawn.
  const shown = sidebarFilterSort(
    dms,
    (dm) => ({
      name: directMessageName(dm),
      unread: unreads[dm.slug] ?? 0,
      pinned: false,
      active: dm.slug === activeSlug,
    }),
    prefs,
  );
  // There are conversations at this point, so it was the filter that took them all out, which is
  // why the words differ from those above.
  if (shown.length === 0) return <p className="row faint">No unread messages</p>;
  // An open conversation that is sorted to the eleventh place or later has no row.
  return shown.slice(0, MOST_DIRECT_MESSAGES).map((dm) => {
    const name = directMessageName(dm);
    const active = dm.slug === activeSlug;
    // The open conversation is being read, so its count is treated as 0: with 4 unread its row has
    // no badge, while any other row with 4 has one.
    const unread = active ? 0 : (unreads[dm.slug] ?? 0);
    // The count is part of the spoken label, as in "Mast, 3 unread"; without unread messages the
    // label is the bare name.
    return (
      <Row
        key={dm.id}
        mark={<Avatar id={dm.peer_id ?? dm.id} name={name} image={dm.peer_avatar} size="sm" />}
        label={name}
        title={name}
        aria-label={unread > 0 ? `${name}, ${unread} unread` : name}
        active={active}
        unread={unread > 0}
        trailing={unread > 0 && <span className="count">{countBadgeText(unread)}</span>}
        onClick={() => shell.openChannel(dm)}
      />
    );
  });
}

/**
 * The avatar's id falls back to the email with `||`, so an empty id is replaced too, which `??`
 * would not do.
 */
const UserRow = ({ user, account }: { user: UserData; account: AccountActions }) => (
  <div className="side-user">
    <Avatar id={user.id || user.email} name={user.name} />
    <span className="who">
      <span className="cut strong">{user.name}</span>
      <span className="cut meta">{user.email}</span>
    </span>
    <IconButton icon={Bell} label="Notification settings" onClick={account.onNotifications} />
    <IconButton icon={LogOut} label="Log out" onClick={account.onLogout} />
  </div>
);
