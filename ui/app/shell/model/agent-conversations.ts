import { isConversationId, localStore, onUserAuthCleared, readStoredJson, recordOf, writeStoredJson } from "@core";

const KEY = "qor:agentConvIds";

/** The conversation that the user last had with each agent, by the agent's slug. */
let conversations: Record<string, string> | null = null;

function readConversations(): Record<string, string> {
  conversations ??= Object.fromEntries(
    Object.entries(recordOf(readStoredJson(KEY))).flatMap(([slug, id]) => (isConversationId(id) ? [[slug, id]] : [])),
  );
  return conversations;
}

// A conversation belongs to the user who had it.
onUserAuthCleared(() => {
  conversations = {};
  localStore.set(KEY, null);
});

export const lastConversationWith = (slug: string): string | null => readConversations()[slug] ?? null;

/** Null forgets it: the agent then opens on its home conversation. */
export function rememberConversation(slug: string, conversationId: string | null): void {
  const { [slug]: _before, ...others } = readConversations();
  conversations = conversationId ? { ...others, [slug]: conversationId } : others;
  writeStoredJson(KEY, conversations);
}

/** A deleted conversation must not come back with its agent. */
export function forgetConversation(conversationId: string): void {
  for (const [slug, id] of Object.entries(readConversations()))
    if (id === conversationId) rememberConversation(slug, null);
}
