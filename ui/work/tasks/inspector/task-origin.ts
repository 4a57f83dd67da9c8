/*
 * Finds the origin line in a task's description and opens the conversation it names, either an
 * agent's chat or a channel thread.
 */
import { openPlace } from "@core";

/** The conversation that a task was made from. */
export type TaskOrigin =
  | { kind: "dm"; agentSlug: string; conversationId: string; messageId?: string }
  | { kind: "channel"; slug: string; threadRootId: string };

const AGENT_ORIGIN =
  /origin:\s*qor:\/\/agent\/([a-z\d][\w-]*)\/conversation\/([\w-]{1,64})(?![\w-])(?:\/message\/([\w-]{1,64})(?![\w-]))?/i;
/**
 * "origin: #Firmware/cmsg_9a" gives Firmware and cmsg_9a; the # may be missing.
 */
const CHANNEL_ORIGIN = /origin:\s*#?([a-z\d][a-z\d-]*)\/(cmsg_[\w-]+)/i;

/** Reads the line in a description that names it. */
export function taskOriginIn(text: string): TaskOrigin | null {
  // No match leaves all three undefined. An agent origin wins over a channel origin in the same
  // text.
  const [, agentSlug, conversationId, messageId] = AGENT_ORIGIN.exec(text) ?? [];
  if (agentSlug && conversationId)
    return { kind: "dm", agentSlug: agentSlug.toLowerCase(), conversationId, ...(messageId && { messageId }) };
  const [, slug, threadRootId] = CHANNEL_ORIGIN.exec(text) ?? [];
  return slug && threadRootId ? { kind: "channel", slug: slug.toLowerCase(), threadRootId } : null;
}

export function openTaskOrigin(origin: TaskOrigin): void {
  if (origin.kind === "channel") {
    const { slug, threadRootId } = origin;
    openPlace({ kind: "channel", slug, threadRootId });
  } else {
    const { agentSlug, conversationId, messageId } = origin;
    openPlace({ kind: "conversation", slug: agentSlug, conversationId, messageId });
  }
}
