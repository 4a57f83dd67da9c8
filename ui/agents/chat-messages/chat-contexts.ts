import type { AgentConfig } from "@core";
import { createContext } from "react";
import type { Artifact } from "../artifacts";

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
