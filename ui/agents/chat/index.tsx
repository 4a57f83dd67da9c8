import { latePart } from "@core";

/** A conversation with an agent. */
export const AgentConversation = latePart(
  () => import("./agent-conversation").then((module) => module.AgentConversation),
  <main className="screen grow" aria-busy="true" />,
);

export type { AgentConversationProps } from "./agent-conversation-props";
