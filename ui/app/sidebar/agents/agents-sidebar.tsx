/*
 * Puts together the sidebar's sections: the agents, the agents that come from apps, the projects,
 * and the conversations outside a project. What is open comes in through the props and the user's
 * choices go out through callbacks, so the parent must pass the new ids back for a press to show.
 * The one state kept here is whether the conversations section is unfolded.
 */
import type { AgentConfig, SidebarPrefs } from "@core";
import { useState } from "react";
import { ConversationList } from "../conversations/conversation-list";
import { ProjectsSection } from "../projects/projects-section";
import type { ProjectHomeNav } from "../projects/use-project-controller";
import { SidebarSectionHeader } from "../rows/sidebar-section-header";
import { AgentsSection } from "./agents-section";
import { AppsSection } from "./apps-section";

export interface AgentsSidebarProps {
  agents: readonly AgentConfig[];
  activeAgent: AgentConfig | null;
  /** The active agent's chat is on screen. */
  dmActive: boolean;
  activeProjectId: string | null;
  activeConversationId: string | null;
  /** The active agent has neither projects nor conversations here. */
  hideAgentWorkspaces: boolean;
  sidebarPrefs: SidebarPrefs;
  /** Folders and coding sessions; absent where the code workspace is off. */
  code?: ProjectHomeNav;
  onSelectAgent: (agent: AgentConfig) => void;
  /**
   * Null means that no project is open any more.
   */
  onProjectChange: (id: string | null) => void;
  onProjectSettings?: (id: string) => void;
  onNewConversation: () => void;
  onConversationSelect: (id: string) => void;
  /** The conversation is gone for good. */
  onConversationDeleted?: (id: string) => void;
}

/** The agents, and what the user does with the one in front. */
export function AgentsSidebar(props: AgentsSidebarProps) {
  const { agents, activeAgent, dmActive, activeProjectId, hideAgentWorkspaces, code, onSelectAgent } = props;
  const [isOpen, setOpen] = useState(true);
  // At most one thing is marked as in front. While a project is open, or the chat is off screen,
  // this is null and no agent's row is marked, even though `activeAgent` is still set.
  const activeSlug = dmActive && !activeProjectId ? (activeAgent?.slug ?? null) : null;
  // Shared by the projects and the plain list, so both work on the same agent and report to the
  // same callbacks.
  const conversations = {
    agentId: activeAgent?.id ?? null,
    activeConversationId: props.activeConversationId,
    sidebarPrefs: props.sidebarPrefs,
    onNewConversation: props.onNewConversation,
    onConversationSelect: props.onConversationSelect,
    onConversationDeleted: props.onConversationDeleted,
  };
  const isApp = ({ source }: AgentConfig) => source === "app";
  // With a conversation open, the active agent's row is drawn as "open" instead of "active", since
  // the conversation has its own row.
  const list = { activeSlug, isConversationOpen: props.activeConversationId !== null, onSelectAgent };
  // Hidden workspaces still leave the projects section in place if `code` has rows to show there.
  // The plain list gives way while a project is open. Its key is the agent's id, so a change of
  // agent mounts it afresh and nothing typed or loaded for the former agent stays in its state.
  return (
    <>
      <AgentsSection agents={agents.filter((agent) => !isApp(agent))} {...list} />
      <AppsSection agents={agents.filter(isApp)} {...list} />
      {(!hideAgentWorkspaces || (code && code.otherRows.length > 0)) && (
        <ProjectsSection
          {...conversations}
          activeProjectId={activeProjectId}
          hidesProjects={hideAgentWorkspaces}
          code={code}
          onProjectChange={props.onProjectChange}
          onProjectSettings={props.onProjectSettings}
        />
      )}
      {!hideAgentWorkspaces && !activeProjectId && (
        <div className="side-group">
          <SidebarSectionHeader
            label="Conversations"
            open={isOpen}
            onToggle={() => setOpen(!isOpen)}
            onAdd={props.onNewConversation}
            addTitle="New conversation"
            dataKey="conversations"
          />
          {isOpen && (
            <ConversationList
              key={activeAgent?.id}
              {...conversations}
              projectId={null}
              searchable
              empty="No conversations yet"
            />
          )}
        </div>
      )}
    </>
  );
}
