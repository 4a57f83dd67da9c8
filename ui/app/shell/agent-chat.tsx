/*
 * Joins the shell's model to the conversation view and the right panel. The selection decides
 * which conversation is mounted, through a key made of agent, project, conversation and episode: a
 * change in one of them mounts the view afresh. Slash commands, execution steps and a started
 * conversation flow back into the model. While the selection awaits the home conversation, the
 * view is given a function to find it.
 */
import { type AgentConfig, ORCHESTRATOR_SLUG } from "@core";
import type { Skin } from "../../channels";
import { NEW_CHAT_COMMANDS } from "./model/slash-commands";
import type { ShellModel } from "./model/use-shell-model";
import { VIEWS } from "./views";

export interface AgentChatProps {
  model: ShellModel;
  agent: AgentConfig;
  skin: Skin;
}

/** The chat with the agent in front, and the panel beside it. */
export function AgentChat({ model, agent, skin }: AgentChatProps) {
  const { shell, agents, panel, onAgentUpdated } = model;
  const { projectId, conversationId, awaitsHome, adoptedId, episode } = shell.selection;
  // For an adopted conversation the key keeps the word "new", so the view is not remounted in the
  // middle of a chat when its id arrives. With agent "almanac" and no project the key begins
  // "almanac/none/new" before and after; another conversation "c7" gives "almanac/none/c7".
  const isAdopted = conversationId !== null && conversationId === adoptedId;
  // Handed on with the id of a started conversation: true in the new look outside a project.
  const isKept = !projectId && skin === "new";
  // The new look shows the tab asked for; the classic one toggles the panel, so "/tools" can also
  // close it.
  const openTools = skin === "new" ? panel.showTab : panel.togglePanel;
  return (
    <div className="panes">
      <VIEWS.AgentConversation
        key={[agent.slug, projectId ?? "none", isAdopted ? "new" : (conversationId ?? "new"), episode].join("/")}
        config={agent}
        skin={skin}
        projectId={projectId}
        conversationId={conversationId}
        isAdopted={isAdopted}
        allAgents={agents}
        agenticMode={panel.mode}
        onModeChange={panel.changeMode}
        onToggleRightPanel={panel.togglePanel}
        rightPanelOpen={panel.panel.open}
        onSlashCommand={(command) => {
          if (NEW_CHAT_COMMANDS.includes(command)) shell.startEpisode();
          else if (command === "/tools") openTools("tools");
        }}
        onExecutionSteps={panel.setSteps}
        onAgentUpdated={onAgentUpdated}
        findConversation={awaitsHome ? () => shell.findHome(agent.slug) : undefined}
        onConversationStarted={
          agent.slug === ORCHESTRATOR_SLUG ? undefined : (id) => shell.onConversationStarted(id, isKept)
        }
      />
      {panel.panel.open && (
        <VIEWS.AgentRightPanel
          agent={agent}
          projectId={projectId}
          activeTab={panel.panel.tab}
          onTabChange={panel.showTab}
          onClose={panel.closePanel}
          executionSteps={panel.steps}
          skin={skin}
        />
      )}
    </div>
  );
}
