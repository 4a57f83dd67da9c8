/*
 * Picks the one screen shown beside the sidebar from the shell's current selection. The checks run
 * in order and the first match returns: the activity feed, the wide views, an open channel, and
 * last the active agent's project page or chat. An open feed therefore covers whatever view is
 * selected under it.
 */
import type { UserData } from "@shared/bridge";
import { AgentChat } from "../agent-chat";
import { ChannelArea } from "../channel-area";
import type { ShellModel } from "../model/use-shell-model";
import { VIEWS } from "../views";

/** The screen beside the classic sidebar, or in its place. */
export function ClassicMain({ model, user }: { model: ShellModel; user: UserData | null }) {
  const { shell, agents, activeAgent, ossen, channels } = model;
  const { view, activity, channel, jumpToken, projectId, conversationId, composing } = shell.selection;

  if (activity) {
    return (
      <VIEWS.ActivityFeed
        channelSlug="__personal__"
        isPersonal
        skin="classic"
        onNavigate={(slug, messageId, options) => void shell.openChannelBySlug(slug, { messageId, ...options })}
      />
    );
  }
  if (view === "crewline") return <VIEWS.CrewlineTabs skin="classic" />;
  if (view === "workflows") return <VIEWS.WorkflowsHost skin="classic" />;
  if (view.startsWith("app:")) {
    const openChat = (slug: string | undefined) => {
      if (!slug) return;
      // An app can name an agent that the list lacks. A minimal record with the slug as its id is
      // opened then, so the chat button still leads somewhere.
      shell.openAgent(agents.find((agent) => agent.slug === slug) ?? { id: slug, slug, name: "App agent" });
    };
    // The view carries the app's id behind its prefix: "app:notes" gives "notes".
    return <VIEWS.AppSurfacePage appId={view.slice("app:".length)} onOpenChat={openChat} />;
  }
  if (channel && view === "channels") {
    return (
      <ChannelArea
        key={channel.channel.slug}
        channel={channel.channel}
        jump={channel}
        jumpToken={jumpToken}
        skin="classic"
        user={user}
        known={channels ?? undefined}
        agents={agents}
        ossen={ossen}
        onOpenAgent={shell.openAgent}
      />
    );
  }
  if (!activeAgent) return null;
  // The project page gives way as soon as a conversation is open or being composed.
  if (projectId && !conversationId && !composing) {
    return (
      <VIEWS.ClassicProjectPage
        agentId={activeAgent.id}
        projectId={projectId}
        onSelectConversation={shell.openConversation}
        onNewConversation={shell.startConversation}
      />
    );
  }
  return <AgentChat model={model} agent={activeAgent} skin="classic" />;
}
