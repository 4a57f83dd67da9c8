/*
 * Composes the classic sidebar from agents, projects, conversations, an activity row and channels.
 * Selection comes in through props and goes out through callbacks. The selected agent arrives as a
 * slug and is turned into an id here, because projects and conversations are looked up by id. The
 * projects are loaded once at this level and serve two children: the project list, and the
 * conversation list, which takes its title from the selected project.
 */
import { type AgentConfig, Count, Row } from "@core";
import { Inbox } from "lucide-react";
import type { Channel } from "../../../channels";
import { useAgentProjects } from "../../sidebar/projects/use-agent-projects";
import type { ChannelLists } from "../model/use-channel-lists";
import { AgentRows } from "./agent-rows";
import { ChannelRows } from "./channel-rows";
import { ConversationRows } from "./conversation-rows";
import { ProjectRows } from "./project-rows";

export interface AgentHomeSidebarProps {
  agents: readonly AgentConfig[];
  activeSlug: string | null;
  onSelect: (agent: AgentConfig) => void;
  activeProjectId: string | null;
  onProjectChange: (projectId: string | null) => void;
  onProjectSettings: (projectId: string) => void;
  onNewConversation: () => void;
  onConversationSelect: (conversationId: string) => void;
  onConversationDeleted: (conversationId: string) => void;
  /**
   * Only passed on to the conversation list, as the project id is to both lists; neither is
   * checked against the selected agent here.
   */
  activeConversationId: string | null;
  onChannelSelect: (channel: Channel) => void;
  activeChannelSlug: string | null;
  onActivityOpen: () => void;
  activityActive: boolean;
  activityUnread: number;
  channels: ChannelLists["channels"];
  /**
   * Keyed by channel slug, not by id; a channel without an entry counts as having nothing unread.
   */
  channelUnreads: Readonly<Record<string, number>>;
  /** Other views than "home" show only the activity and the channels. */
  sidebarView: string;
}

/** The classic layout's way to agents, their conversations, and channels. It opens nothing itself. */
export function AgentHomeSidebar(props: AgentHomeSidebarProps) {
  const { agents, activeSlug, activeProjectId, activityUnread } = props;
  // Null when nothing is selected, and also when the slug matches none of the agents, for instance
  // while the list is still empty. The children must cope with both.
  const agentId = agents.find(({ slug }) => slug === activeSlug)?.id ?? null;
  // As a hook this has to run on every render, so it is called even in views that leave the
  // projects out. Until the projects have a value, the conversation list gets an undefined title.
  const projects = useAgentProjects(agentId);
  return (
    <div className="side-scroll scroll">
      {props.sidebarView === "home" && (
        <>
          <AgentRows agents={agents} activeSlug={activeSlug} onSelect={props.onSelect} />
          <ProjectRows
            projects={projects}
            activeProjectId={activeProjectId}
            onProjectChange={props.onProjectChange}
            onProjectSettings={props.onProjectSettings}
          />
          <ConversationRows
            agentId={agentId}
            projectId={activeProjectId}
            title={projects.loaded.value?.find(({ id }) => id === activeProjectId)?.name}
            activeConversationId={props.activeConversationId}
            onNewConversation={props.onNewConversation}
            onConversationSelect={props.onConversationSelect}
            onConversationDeleted={props.onConversationDeleted}
          />
        </>
      )}
      <div className="side-group">
        <Row
          icon={Inbox}
          label="Activity"
          active={props.activityActive}
          unread={activityUnread > 0}
          trailing={<Count value={activityUnread} />}
          onClick={props.onActivityOpen}
        />
      </div>
      <ChannelRows
        channels={props.channels}
        activeSlug={props.activeChannelSlug}
        unreads={props.channelUnreads}
        onSelect={props.onChannelSelect}
      />
    </div>
  );
}
