/*
 * Lays out the classic screen: rail, sidebar, main area and the overlays around them. One shell
 * model is made here and handed down, so all parts read the same selection and change it through
 * the same shell methods. The component itself holds only whether the sidebar is open and whether
 * that sidebar is in its home or channels mode. Without an active agent, a message takes the place
 * of the whole layout.
 */
import {
  bridge,
  EmptyState,
  ErrorBoundary,
  FailedState,
  IconButton,
  mergeClassNames,
  takeLostFocus,
  useGateUser,
  useIsDarkTheme,
} from "@core";
import { LogOut, PanelLeftOpen } from "lucide-react";
import { useState } from "react";
import { StatusPopover } from "../about/status-popover";
import { LiveRegion } from "../chrome";
import { openProjectSettings, ProjectSettings } from "../dialogs";
import { logOut } from "../log-out";
import { type ShellProps, useShellModel } from "../model/use-shell-model";
import { AgentHomeSidebar } from "./agent-home-sidebar";
import { ClassicMain } from "./classic-main";
import { ClassicRail } from "./classic-rail";
import "./classic.css";

export interface ClassicShellProps extends ShellProps {
  onSwitchNew: () => void;
}

/** The main screen as it was before the new look. */
export function ClassicShell(props: ClassicShellProps) {
  const model = useShellModel(props, "classic");
  const { shell, lists, agents, agentList, activeAgent, channelUnreads, activityUnread } = model;
  // The sidebar marks conversationId as active and falls back to startedId when there is none. The
  // project page check in ClassicMain looks at conversationId alone.
  const { view, activity, channel, projectId, conversationId, startedId } = shell.selection;
  // Closing hides the rail along with the sidebar, and a button to open them again is drawn
  // instead.
  const [sidebarOpen, setSidebarOpen] = useState(true);
  /** A channel opened from the home sidebar leaves it as it is. */
  const [sidebarView, setSidebarView] = useState<"home" | "channels">("home");
  // Can be null: the block with the name and the sign-out button is then left out.
  const user = useGateUser();
  const theme = useIsDarkTheme() ? "dark" : "light";

  // Such a view also takes the room of the agent sidebar. For "crewline" this is true and only the
  // rail stays beside it; for "ossen" it is false and the sidebar remains.
  const isWide = view !== "home" && view !== "channels" && view !== "ossen";
  // The feed wins over any view, and a wide view goes by its own name, such as "app:notes".
  // Otherwise the sidebar's mode decides: with a channel opened from the home sidebar the view is
  // "channels", yet the rail still marks "home".
  const area = activity ? "activity" : isWide ? view : sidebarView;
  const openActivity = () => {
    // isWide is worked out from the view even while the feed is open, so home is opened first to
    // bring the sidebar back after a wide view.
    shell.openHome();
    shell.openActivity();
  };

  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render. It also lets the code below read activeAgent without null checks.
  if (!activeAgent) {
    return (
      <main className="tq classic screen" data-theme={theme}>
        {agentList.failed ? (
          <FailedState onRetry={agentList.reload}>Could not load the agents.</FailedState>
        ) : (
          <EmptyState>No agents found. Create agents via Admin API.</EmptyState>
        )}
      </main>
    );
  }
  return (
    <div
      className={mergeClassNames("tq classic shell", !sidebarOpen && "no-rail", (isWide || !sidebarOpen) && "wide")}
      data-theme={theme}
    >
      {sidebarOpen && (
        <ClassicRail
          model={model}
          area={area}
          onHome={() => {
            setSidebarView("home");
            shell.openHome();
          }}
          onChannels={() => {
            // The mode and the view are set in the same handler, so React draws them together.
            // Setting only the view would leave the rail's mark on "home".
            setSidebarView("channels");
            shell.openView("channels");
          }}
          onActivity={openActivity}
          onSwitchNew={props.onSwitchNew}
          onClose={() => setSidebarOpen(false)}
        />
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
            activeConversationId={conversationId ?? startedId}
            channels={lists.channels}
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
      <ErrorBoundary place={model.place}>
        <ClassicMain model={model} user={user} />
      </ErrorBoundary>
      {!sidebarOpen && (
        <IconButton
          ref={takeLostFocus}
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
      <ProjectSettings />
      <LiveRegion />
    </div>
  );
}
