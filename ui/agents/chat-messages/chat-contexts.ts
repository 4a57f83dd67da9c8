import type { AgentConfig } from "@core";
import { createContext } from "react";
import type { Artifact } from "../artifacts";
import type { DedicatedHostPart } from "../dedicated-host";

/** Whose chat a message stands in. */
export const ChatAgentContext = createContext<Pick<AgentConfig, "id" | "slug" | "name">>({
  id: "",
  slug: "",
  name: "Agent",
});

/** Null until the first message has made the conversation. */
export const ChatConversationIdContext = createContext<string | null>(null);

/** Shows a task by its id or key; null where there are no task boards. */
export const ChatOpenTaskContext = createContext<((task: string) => void) | null>(null);

/** Shows an artifact beside the messages. */
export const ChatOpenArtifactContext = createContext<((artifact: Artifact) => void) | undefined>(undefined);

/** A turn that runs on the owner's machine. */
export interface HostTurn {
  /** The last word from there, and when it came. */
  progress: { value: DedicatedHostPart; receivedAt: number } | null;
  /** The conversation has stored messages that no stream has brought here. */
  onReplyArrived: (rows: readonly unknown[]) => void;
}

export const HostTurnContext = createContext<HostTurn>({ progress: null, onReplyArrived: () => undefined });
