/*
 * Fills the sidebar with Ossen's sessions and, on Home, the list of agents. Both sections read the
 * shell's selection to highlight what is open, and hand clicks back to the actions of the shell or
 * the model. Until the agents have come, a pending row or a retry stands in for their list, while
 * Ossen's section is there regardless.
 */
import { ORCHESTRATOR_SLUG, type SidebarPrefs } from "@core";
import { AgentsSidebar } from "../../sidebar";
import { openProjectSettings } from "../dialogs";
import { VIEWS } from "../views";
import { ListPending } from "./list-pending";
import type { NewLookModel } from "./use-new-look-model";

/** Ossen and the agents, in the views that are about them. */
export function AgentSections({ model, prefs }: { model: NewLookModel; prefs: SidebarPrefs }) {
  const { shell, agents, agentList, activeAgent, ossen, isOssenShown, isOssenLive, projects } = model;
  const isListed = !agentList.failed && !agentList.isAwaited;
  // Ossen's session is kept apart from the agent's conversation. In both, `startedId` is the
  // fallback that highlights a chat which began without an id.
  const { view, ossen: session, projectId, conversationId, startedId } = shell.selection;
  // The other views get nothing from here. In the "ossen" view only Ossen's section remains, since
  // the agents also require "home".
  if (view !== "home" && view !== "ossen") return null;
  return (
    <>
      <VIEWS.OssenSidebarSection
        ossenAgent={ossen}
        ossenActive={isOssenShown}
        activeConversationId={session.conversationId ?? session.startedId}
        live={isOssenLive}
        refreshToken={session.chatKey}
        onOpenOssen={shell.openOssen}
        onNewChat={shell.openNewOssenChat}
        onSelect={shell.openOssenSession}
      />
      {view === "home" && !isListed && (
        <div className="side-group">
          <h2 className="sec sec-label">Agents</h2>
          <ListPending list={agentList} />
        </div>
      )}
      {view === "home" && isListed && (
        <AgentsSidebar
          agents={agents.filter(({ slug }) => slug !== ORCHESTRATOR_SLUG)}
          activeAgent={activeAgent}
          dmActive={!isOssenShown}
          activeProjectId={projectId}
          activeConversationId={conversationId ?? startedId}
          hideAgentWorkspaces={!activeAgent || activeAgent.slug === ORCHESTRATOR_SLUG}
          sidebarPrefs={prefs}
          code={projects.homeNav}
          onSelectAgent={shell.openAgent}
          onProjectChange={model.openProject}
          onProjectSettings={openProjectSettings}
          onNewConversation={model.startConversation}
          onConversationSelect={model.openConversation}
          onConversationDeleted={shell.onConversationDeleted}
        />
      )}
    </>
  );
}
