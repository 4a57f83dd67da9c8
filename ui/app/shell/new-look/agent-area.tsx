/*
 * Shows the main part for the agent in front. Without an agent it tells why: the list failed, is
 * still awaited, or nothing is selected. With one, the chat stands alone or inside the project's
 * frame, where the project's own page takes its place until a conversation is open.
 */
import { Bones, EmptyState, FailedState } from "@core";
import { ProjectShell } from "../../sidebar";
import { AgentChat } from "../agent-chat";
import { openProjectSettings } from "../dialogs";
import { VIEWS } from "../views";
import type { NewLookModel } from "./use-new-look-model";

/** The agent in front: its chat, or the project that is open with it. */
export function AgentArea({ model }: { model: NewLookModel }) {
  const { shell, activeAgent, agentList, projects } = model;
  const { projectId, conversationId, composing } = shell.selection;
  // Failure is tested before waiting, so that the retry is offered even if the list is awaited
  // again.
  if (!activeAgent) {
    return (
      <main className="screen">
        {agentList.failed ? (
          <FailedState onRetry={agentList.reload}>
            Your team can't be reached. What you had open comes back with the connection.
          </FailedState>
        ) : agentList.isAwaited ? (
          <Bones />
        ) : (
          <EmptyState>Select a channel or agent to get started.</EmptyState>
        )}
      </main>
    );
  }
  // Made once for both places: it is the whole area without a project, and the content of the
  // frame with one.
  const chat = <AgentChat model={model} agent={activeAgent} skin="new" />;
  if (!projectId) return chat;

  // A new conversation has no id while it is being written, so `composing` must count too;
  // otherwise the project's page would stand where the user writes.
  const isConversationOpen = conversationId !== null || composing;
  return (
    <ProjectShell
      agentId={activeAgent.id}
      projectId={projectId}
      codeEnabled={projects.codeEnabled}
      tab={projects.projectTab}
      sessionKey={projects.sessionKey}
      conversationOpen={isConversationOpen}
      sessionNotice={projects.sessionNotice}
      onTab={projects.setProjectTab}
      onOpenProjectHome={() => model.openProject(projectId)}
      onSettings={() => openProjectSettings(projectId)}
      onNewSession={() => void projects.newSession(projectId)}
      onOpenSession={projects.openSession}
      onRemoveSession={(key) => projects.homeNav?.onRemoveSession(key)}
    >
      {isConversationOpen ? (
        chat
      ) : (
        <VIEWS.ClassicProjectPage
          agentId={activeAgent.id}
          projectId={projectId}
          embedded
          onSelectConversation={model.openConversation}
          onNewConversation={model.startConversation}
        />
      )}
    </ProjectShell>
  );
}
