import { type AgentConfig, isConversationId, ORCHESTRATOR_SLUG, recordOf, textOf, windowStore } from "@core";

/** A conversation that a link, a notice or another screen leads to. */
export interface AgentConversationLink {
  slug?: string | null;
  conversationId?: string | null;
  messageId?: string | null;
}

/** Detail: an `AgentConversationLink`. */
export const AGENT_LINK_EVENT = "qor:navigate-agent-conversation";

const KEYS = { slug: "qor:pendingAgentSlug", conversationId: "qor:pendingAgentConv", messageId: "qor:pendingAgentMsg" };

const keepAgentLink = ({ slug, conversationId, messageId }: AgentConversationLink): void => {
  windowStore.set(KEYS.slug, slug);
  windowStore.set(KEYS.conversationId, conversationId);
  windowStore.set(KEYS.messageId, messageId);
};

export function parseAgentLink(detail: unknown): AgentConversationLink {
  const { slug, conversationId, messageId } = recordOf(detail);
  return { slug: textOf(slug), conversationId: textOf(conversationId), messageId: textOf(messageId) };
}

/** The link that waits for its agent. */
export const readAgentLink = (): AgentConversationLink => ({
  slug: windowStore.get(KEYS.slug),
  conversationId: windowStore.get(KEYS.conversationId),
  messageId: windowStore.get(KEYS.messageId),
});

/** The chat that is open, or opens, goes to the message. */
function leaveScrollTarget(conv: string, msg: string): void {
  windowStore.set("qor:pendingChatScroll", JSON.stringify({ conv, msg }));
  window.dispatchEvent(new Event("qor:chat-scroll"));
}

export interface AgentLinkTargets {
  agents: readonly AgentConfig[];
  openAgentAt: (agent: AgentConfig, conversationId: string) => void;
  openOssenAt: (conversationId: string) => void;
}

/** Follows a link. One to an agent that is not listed yet is kept until the list has it. */
export function followAgentLink(
  link: AgentConversationLink,
  { agents, openAgentAt, openOssenAt }: AgentLinkTargets,
): void {
  const { slug, conversationId, messageId } = link;
  const agent = agents.find((other) => other.slug === slug);
  const isValid = Boolean(slug) && isConversationId(conversationId);
  const waits = isValid && !agent && slug !== ORCHESTRATOR_SLUG;
  keepAgentLink(waits ? link : {});
  if (!isValid || waits) return;

  if (slug === ORCHESTRATOR_SLUG) openOssenAt(conversationId);
  else if (agent) openAgentAt(agent, conversationId);
  if (isConversationId(messageId)) leaveScrollTarget(conversationId, messageId);
}
