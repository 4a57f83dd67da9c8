import { createUserStore, isConversationId, readStoredJson, recordOf, writeStoredJson } from "@core";

const KEY = "qor:agentConvIds";

/** The conversation that the user last had with each agent, by the agent's slug. */
const conversations = createUserStore(
  (): Readonly<Record<string, string>> =>
    Object.fromEntries(
      Object.entries(recordOf(readStoredJson(KEY))).flatMap(([slug, id]) => (isConversationId(id) ? [[slug, id]] : [])),
    ),
);

export const lastConversationWith = (slug: string): string | null => conversations.getState()[slug] ?? null;

/** Null forgets it: the agent then opens on its home conversation. */
export function rememberConversation(slug: string, conversationId: string | null): void {
  const { [slug]: _before, ...others } = conversations.getState();
  conversations.setState(conversationId ? { ...others, [slug]: conversationId } : others, true);
  writeStoredJson(KEY, conversations.getState());
}

/** A deleted conversation must not come back with its agent. */
export function forgetConversation(conversationId: string): void {
  for (const [slug, id] of Object.entries(conversations.getState()))
    if (id === conversationId) rememberConversation(slug, null);
}
