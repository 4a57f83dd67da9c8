const RUN_ID = /^[A-Za-z0-9_-]{1,80}$/;
const PROPOSAL_ID = /^[A-Za-z0-9_-]{1,64}$/;
const MISSION_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
/** A fragment that begins with "#/" is a route. */
const MESSAGE_ANCHOR = /^#(?!\/)([A-Za-z0-9][\w.-]*)\/(.+)$/;

export interface MessageAnchor {
  slug: string;
  messageId: string;
}

export const buildMessageAnchor = (slug: string, messageId: string): string => `#${slug}/${messageId}`;

export function parseMessageAnchor(text: string | null | undefined): MessageAnchor | null {
  const [, slug, messageId] = MESSAGE_ANCHOR.exec(text ?? "") ?? [];
  return slug && messageId ? { slug, messageId } : null;
}

export const channelDeepLink = (slug: string): string => `qor://channel/${slug}`;

export const agentConversationDeepLink = (slug: string, conversationId: string, messageId?: string | null): string =>
  `qor://agent/${slug}/conversation/${conversationId}${messageId ? `/message/${messageId}` : ""}`;

export const isValidRunId = (id: unknown): id is string => typeof id === "string" && RUN_ID.test(id);

export function runRoutePath(runId: unknown, inConsole = false): string {
  if (!isValidRunId(runId)) return inConsole ? "/console/runs" : "/chat";
  return inConsole ? `/console/runs/${runId}` : `/runs/${runId}`;
}

export const runDeepLink = (runId: unknown): string | null => (isValidRunId(runId) ? `qor://run/${runId}` : null);

export const missionRoutePath = (id: unknown): string =>
  typeof id === "string" && MISSION_ID.test(id) ? `/missions/${id.toLowerCase()}` : "/missions";

export const agentDraftsPath = (proposalId: unknown): string =>
  typeof proposalId === "string" && PROPOSAL_ID.test(proposalId)
    ? `/console/agents/drafts?proposal=${encodeURIComponent(proposalId)}`
    : "/console/agents/drafts";
