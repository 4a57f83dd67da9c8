import type { ComponentType, ReactNode } from "react";

export interface MissionParts {
  /** The card of a call that proposes a mission, or tasks for one; null for any other result. */
  proposalCard: (toolName: string, result: unknown) => ReactNode;
  MissionCard: ComponentType<{ missionId: string }>;
  MissionsStrip: ComponentType<{ conversationId: string }>;
}

/** The missions set their own parts here when the program starts, so that chats need not know them. */
export const missionSlot: { parts?: MissionParts } = {};
