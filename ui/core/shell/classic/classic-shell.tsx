/*
 * Draws the classic main screen: a rail of areas, a sidebar of agents and channels, and the main
 * pane. Selection, lists and unread counts come from useShellModel, and clicks go back to its
 * `shell`, whose selection decides what is marked and shown. Only two things are state of this
 * component: whether the sidebar is open, and which of its two views it has. Switching to the new
 * look and marking activity as read are left to the caller.
 */
import {
  Hash,
  House,
  Inbox,
  LogOut,
  PanelLeftClose,
  PanelLeftOpen,
  SlidersHorizontal,
  Sparkle,
  SquareKanban,
  Workflow,
} from "lucide-react";
import { useState } from "react";
import { getGateUser, ProductMark } from "../../gate";
import { EmptyState, IconButton, mergeClassNames } from "../../look";
import { bridge, canActAsAdmin, goTo } from "../../session";
import { ThemePicker, useIsDarkTheme } from "../../theme";
import { StatusPopover } from "../about/status-popover";
import { LiveRegion } from "../chrome";
import { openProjectSettings } from "../dialogs";
import { logOut } from "../log-out";
import { type ShellProps, useShellModel } from "../model/use-shell-model";
import { useAppRailItems } from "../stores";
import { AgentHomeSidebar } from "./agent-home-sidebar";
import { ClassicMain } from "./classic-main";
import { ClassicRailButton } from "./classic-rail-button";
import "./classic.css";

export interface ClassicShellProps extends ShellProps {
  /**
   * Called each time the activity is opened here, from the rail or from the sidebar.
   */
  onActivityRead: () => void;
  onSwitchNew: () => void;
}

/** The main screen as it was before the new look. */
export function ClassicShell(props: ClassicShellProps) {
  const model = useShellModel(props, { opensTasks: false });
  const { shell, lists, agents, activeAgent, channelUnreads, activityUnread } = model;
  // `activity` is held beside `view`, not as one of its values, so both can be set at once. Code
  // that marks an area has to look at both.
  const { view, activity, channel, projectId, conversationId } = shell.selection;
  // Closing takes away the rail and the sidebar together; a button of its own then brings them
  // back.
  const [sidebarOpen, setSidebarOpen] = useState(true);
  /** A channel opened from the home sidebar leaves it as it is. */
  const [sidebarView, setSidebarView] = useState<"home" | "channels">("home");
  // Can be missing, in which case the sidebar leaves out the name, the address and the sign-out
  // button.
  const user = getGateUser();
  const theme = useIsDarkTheme() ? "dark" : "light";
  const apps = useAppRailItems();
  // Asked at each render and not kept in state, because the right can run out with its token. It
  // decides on the Workflows and Console buttons.
  const isAdmin = canActAsAdmin();

  // A view other than these three takes the full width, and the sidebar isn't drawn beside it.
  // That includes each app, whose view is named `app:` and its id.
  const isWide = view !== "home" && view !== "channels" && view !== "ossen";
  // For a wide view the view itself is the area: at "crewline" only that button is marked.
  // Otherwise the sidebar decides: a channel opened from the home sidebar sets the view to
  // "channels" while `sidebarView` stays "home", so Home remains marked. While the activity is
  // open, no area is.
  const isIn = (area: string) => !activity && (isWide ? area === view : area === sidebarView);
  // Shared by the rail and the sidebar, so that both ways in leave the open channel and report the
  // activity as read.
  const openActivity = () => {
    shell.closeChannel();
    shell.openActivity();
    props.onActivityRead();
  };

  // Has to stand below the hooks, which React needs in the same order at each render, and above
  // the markup, which reads the agent's slug, name and model without a check.
  if (!activeAgent) {
    return (
      <main className="tq classic screen" data-theme={theme}>
        <EmptyState>No agents found. Create agents via Admin API.</EmptyState>
      </main>
    );
  }
  // Closed and wide are separate cases: a wide view drops the sidebar but keeps the rail, while a
  // closed one drops both, and the "wide" class is set for either. ClassicMain is drawn in all of
  // them. The status popover appears only where there is no desktop bridge.
  return (
    <div
      className={mergeClassNames("tq classic shell", !sidebarOpen && "no-rail", (isWide || !sidebarOpen) && "wide")}
      data-theme={theme}
    >
      {sidebarOpen && (
        <nav className="rail" aria-label="Primary">
          <span className="rail-logo">
            <ProductMark label="Tamberlyn" />
          </span>
          <div className="rail-items scroll">
            <ClassicRailButton
              icon={House}
              label="Home"
              active={isIn("home")}
              onClick={() => {
                // The view alone can't switch the sidebar back, since outside the wide views the
                // mark and the list follow `sidebarView`. Both are set in one click, so they
                // change together.
                setSidebarView("home");
                shell.openHome();
              }}
            />
            <ClassicRailButton
              icon={Inbox}
              label="Activity"
              active={activity !== null}
              badge={activityUnread}
              onClick={openActivity}
            />
            <ClassicRailButton
              icon={Hash}
              label="Channels"
              active={isIn("channels")}
              badge={Object.values(channelUnreads).reduce((sum, count) => sum + count, 0)}
              onClick={() => {
                // Only this button turns the sidebar to channels. Doing so wherever the view
                // becomes "channels" would take the home list away from whoever opened a channel
                // there.
                setSidebarView("channels");
                shell.openView("channels");
              }}
            />
            <ClassicRailButton
              icon={SquareKanban}
              label="Crewline"
              active={isIn("crewline")}
              onClick={() => shell.openView("crewline")}
            />
            {isAdmin && (
              <ClassicRailButton
                icon={Workflow}
                label="Workflows"
                active={isIn("workflows")}
                onClick={() => shell.openView("workflows")}
              />
            )}
            {apps.map(({ id, appId, title, Icon }) => (
              <ClassicRailButton
                key={id}
                icon={Icon}
                label={title}
                active={isIn(`app:${appId}`)}
                onClick={() => shell.openView(`app:${appId}`)}
              />
            ))}
            {isAdmin && <ClassicRailButton icon={SlidersHorizontal} label="Console" onClick={() => goTo("/console")} />}
          </div>
          <ClassicRailButton icon={Sparkle} label="New look" onClick={props.onSwitchNew} />
          <ThemePicker placement="up-right" />
          <IconButton
            icon={PanelLeftClose}
            size="lg"
            label="Close sidebar"
            tooltipPlacement="right-center"
            onClick={() => setSidebarOpen(false)}
          />
        </nav>
      )}
      {sidebarOpen && !isWide && (
        <aside className="sidebar narrow" aria-label="Agents and channels">
          <header className="side-head">
            <h1>Tamberlyn</h1>
            <span className="meta grow cut">Agent Platform</span>
          </header>
          {user && (
            <div className="side-user">
              <span className="who">
                <span className="cut strong">{user.name}</span>
                <span className="cut meta">{user.email}</span>
              </span>
              <IconButton icon={LogOut} label="Sign out" onClick={() => void logOut()} />
            </div>
          )}
          <AgentHomeSidebar
            agents={agents}
            activeSlug={activeAgent.slug}
            onSelect={shell.openAgent}
            activeProjectId={projectId}
            onProjectChange={shell.openProject}
            onProjectSettings={openProjectSettings}
            onNewConversation={shell.startConversation}
            onConversationSelect={shell.openConversation}
            onConversationDeleted={shell.onConversationDeleted}
            activeConversationId={conversationId}
            lists={lists}
            onChannelSelect={shell.openChannel}
            activeChannelSlug={view === "channels" ? (channel?.channel.slug ?? null) : null}
            onActivityOpen={openActivity}
            activityActive={activity !== null}
            activityUnread={activityUnread}
            channelUnreads={channelUnreads}
            sidebarView={sidebarView}
          />
        </aside>
      )}
      <ClassicMain model={model} user={user} />
      {!sidebarOpen && (
        <IconButton
          icon={PanelLeftOpen}
          className="open-sidebar"
          label="Open sidebar"
          onClick={() => setSidebarOpen(true)}
        />
      )}
      {!bridge() && (
        <StatusPopover
          agentName={activeAgent.name}
          agentModel={activeAgent.model}
          agentProvider={activeAgent.provider}
        />
      )}
      <LiveRegion />
    </div>
  );
}
