/*
 * Takes the draft id out of an `agent-drafts` link, or gives null.
 */
import { readLinkId } from "./link-id";

export const AGENT_DRAFT_ID_RE = /^[A-Za-z0-9_-]{1,64}$/;

export function parseAgentDraftDeepLink(url: unknown): string | null {
  return readLinkId(url, "agent-drafts", AGENT_DRAFT_ID_RE);
}
