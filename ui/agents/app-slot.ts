import type { ComponentType, ReactNode } from "react";

export interface AppParts {
  /** The card of a call that suggests an app; null for any other result. */
  suggestionCard: (toolName: string, result: unknown, agentName: string) => ReactNode;
  /** Stands above a tool's result when it comes from an app. */
  ResultHeader: ComponentType<{ toolName: string; agentSlug: string }>;
  /** Shows a tool's result as the app wants it shown; nothing for all other tools. */
  ResultWidget: ComponentType<{ toolName: string; agentSlug: string; result: unknown; args: unknown }>;
  /** Leads from an agent's chat to the tool that it works with; nothing for agents without one. */
  OpenToolButton: ComponentType<{ agentSlug: string }>;
  /** Whether the agent belongs to this app and to no other. */
  isAgentOf: (agentSlug: string, appId: string) => boolean;
  /** Whether an app has this type of rich blocks besides the usual ones. */
  bringsBlockType: (type: string) => boolean;
}

/** The apps set their own parts here when the program starts, so that chats need not know them. */
export const appSlot: { parts?: AppParts } = {};
