import type { AgentConfig } from "@core";
import type { ChatMode } from "../models";
import type { AgentExecutionStep } from "../right-panel";
import type { WorkspaceFramesReport } from "../workspace-frames";

export interface AgentConversationProps {
  config: AgentConfig;
  projectId: string | null;
  conversationId: string | null;
  /** The conversation came by itself, to a new chat that was on screen already: what is being written goes with it. */
  isAdopted?: boolean;
  allAgents: readonly AgentConfig[];
  skin?: "classic" | "new" | "ossen";
  hideHeader?: boolean;
  agenticMode?: ChatMode;
  onModeChange?: (mode: ChatMode) => void;
  onToggleRightPanel?: (tab?: "tools") => void;
  rightPanelOpen?: boolean;
  /** "/new", "/clear", "/reset" and "/tools" of the command menu. */
  onSlashCommand?: (command: string) => void;
  onAgentUpdated?: (agent: AgentConfig) => void;
  /** Told the calls of the conversation whenever one comes or ends. */
  onExecutionSteps?: (steps: readonly AgentExecutionStep[]) => void;
  /** Told the steps of the conversation whenever one comes or ends. */
  onOssenFrames?: (report: WorkspaceFramesReport) => void;
  /** Finds the conversation to which the first message belongs; null begins one. Absent where a new one is wanted. */
  findConversation?: () => Promise<string | null>;
  /** Told the id that the first message gives the conversation. Absent where nobody keeps it. */
  onConversationStarted?: (conversationId: string) => void;
}

/** Ossen's conversation looks like the new one. */
export const headerSkin = (skin: AgentConversationProps["skin"]) => (skin === "ossen" ? "new" : skin);
