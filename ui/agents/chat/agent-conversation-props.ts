import type { AgentConfig } from "@core";
import type { ChatMode } from "../models";

export interface AgentConversationProps {
  config: AgentConfig;
  projectId: string | null;
  conversationId: string | null;
  allAgents: readonly AgentConfig[];
  skin?: "classic" | "new" | "ossen";
  hideHeader?: boolean;
  agenticMode?: ChatMode;
  onModeChange?: (mode: ChatMode) => void;
  onToggleRightPanel?: () => void;
  rightPanelOpen?: boolean;
  /** "/new", "/clear", "/reset" and "/tools" of the command menu. */
  onSlashCommand?: (command: string) => void;
  /** Told the id that the first message gives the conversation. Absent where nobody keeps it. */
  onConversationStarted?: (conversationId: string) => void;
}
