import { lazy, Suspense } from "react";
import type { AgentConversationProps } from "./agent-conversation-props";

const LoadedConversation = lazy(async () => ({
  default: (await import("./agent-conversation")).AgentConversation,
}));

/** A conversation with an agent. Its code comes when the first one opens. */
export const AgentConversation = (props: AgentConversationProps) => (
  <Suspense fallback={<main className="screen grow" aria-busy="true" />}>
    <LoadedConversation {...props} />
  </Suspense>
);

export type { AgentConversationProps } from "./agent-conversation-props";
