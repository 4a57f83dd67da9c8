/*
 * Draws the head of a chat: the agent's ring, name and description, then marks for thinking and
 * for the model where they apply. It keeps no state: whether the side panel is open comes from the
 * parent, and the button merely reports a press.
 */
import { type AgentConfig, AgentRing, Icon, IconButton, modelDisplayName } from "@core";
import { Brain, Cpu, PanelRight } from "lucide-react";

export interface AgentChatHeaderProps {
  agent: AgentConfig;
  /**
   * Without this handler no panel button is drawn, and rightPanelOpen has no effect.
   */
  onToggleRightPanel?: () => void;
  rightPanelOpen?: boolean;
}

/** Whom the chat is with. */
export function AgentChatHeader({ agent, onToggleRightPanel, rightPanelOpen = false }: AgentChatHeaderProps) {
  // An empty name leaves the model mark out.
  const model = modelDisplayName(agent.model);
  return (
    <header className="screen-head">
      <h1 className="head-title">
        <AgentRing id={agent.id} name={agent.name} />
        <span className="cut bot">{agent.name}</span>
      </h1>
      <span className="head-topic grow cut">{agent.description}</span>
      {agent.thinkingEnabled && (
        <span className="state">
          <Icon icon={Brain} size="sm" />
          Thinking
        </span>
      )}
      {model && (
        <span className="state">
          <Icon icon={Cpu} size="sm" />
          {model}
        </span>
      )}
      {onToggleRightPanel && (
        <span className="head-tools">
          <IconButton
            icon={PanelRight}
            label={rightPanelOpen ? "Close panel" : "Open panel"}
            aria-pressed={rightPanelOpen}
            onClick={onToggleRightPanel}
          />
        </span>
      )}
    </header>
  );
}
