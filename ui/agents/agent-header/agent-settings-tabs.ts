/*
 * Names the tabs of an agent's settings and lists them in the order in which the strip shows them.
 */
import { Brain, Cable, type LucideIcon, MessageSquare, ScrollText, Sparkles, Webhook, Wrench } from "lucide-react";

/**
 * A name added here also needs an entry in the list below to get a tab, and a page in
 * AgentSettingsTabBody, which otherwise draws nothing for it.
 */
export type AgentSettingsTab = "chat" | "prompt" | "models" | "skills" | "tools" | "hooks" | "connectors";

/** "chat" is the conversation itself. */
export const AGENT_SETTINGS_TABS: readonly { value: AgentSettingsTab; label: string; icon: LucideIcon }[] = [
  { value: "chat", label: "Chat", icon: MessageSquare },
  { value: "prompt", label: "Prompt", icon: ScrollText },
  { value: "models", label: "Models", icon: Brain },
  { value: "skills", label: "Skills", icon: Sparkles },
  { value: "tools", label: "Tools", icon: Wrench },
  { value: "hooks", label: "Hooks", icon: Webhook },
  { value: "connectors", label: "Connectors", icon: Cable },
];
