/*
 * Turns the messages of a conversation into indented JSON and hands it to saveText under a name
 * made of the agent's slug and the day.
 */
import { saveText } from "../artifacts";
import type { ThreadMessage } from "../chat-thread";

/** Saves a conversation as a file of the user's. */
export function exportChat(agentSlug: string, messages: readonly ThreadMessage[], now = new Date()): void {
  const entries = messages.map(({ role, parts, id, createdAt }) => ({
    role,
    content: parts,
    id,
    createdAt: new Date(createdAt).toISOString(),
  }));
  // The day is taken in UTC, so around midnight it can differ from the user's own.
  saveText(
    `chat-${agentSlug}-${now.toISOString().slice(0, 10)}.json`,
    JSON.stringify(entries, null, 2),
    "application/json",
  );
}
