/**
 * Turns a slug and a message's id into a URL fragment and back, and tells by their form whether
 * unknown values are ids of runs or missions.
 */
const RUN_ID = /^[A-Za-z0-9_-]{1,80}$/;
/** A fragment that begins with "#/" is a route. */
const MESSAGE_ANCHOR = /^#(?!\/)([A-Za-z0-9][\w.-]*)\/(.+)$/;

export interface MessageAnchor {
  slug: string;
  messageId: string;
}

export const buildMessageAnchor = (slug: string, messageId: string): string => `#${slug}/${messageId}`;

export function parseMessageAnchor(text: string | null | undefined): MessageAnchor | null {
  // No match, as for null, leaves both undefined.
  const [, slug, messageId] = MESSAGE_ANCHOR.exec(text ?? "") ?? [];
  return slug && messageId ? { slug, messageId } : null;
}

export const isValidRunId = (id: unknown): id is string => typeof id === "string" && RUN_ID.test(id);

const MISSION_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

export const isMissionId = (id: unknown): id is string => typeof id === "string" && MISSION_ID.test(id);
