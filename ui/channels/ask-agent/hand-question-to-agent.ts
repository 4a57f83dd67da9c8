import { hasTaker, openPlace, stageChatPrefill } from "@core";

/** The agent that questions go to where no other suits better. */
export { ORCHESTRATOR_SLUG as ORCHESTRATOR_AGENT_SLUG } from "@core";

const CHAT_OPENS_MS = 400;

const randomText = () => Math.random().toString(36).slice(2, 12);

const HANDOFF = "lib-";

/** An id for a conversation that does not exist yet. */
export const makeHandoffId = (random = randomText()): string =>
  `${HANDOFF}${Date.now().toString(36)}-${random}`.slice(0, 64);
export const isHandoffId = (conversationId: string): boolean => conversationId.startsWith(HANDOFF);

/**
 * Opens a new conversation with an agent whose message box holds the text. Nothing is sent. False when that could not be
 * left for the chat. A question about an app is for that app's agent alone.
 */
export function handQuestionToAgent(slug: string, text: string, appId?: string): boolean {
  if (!slug) return false;
  const open = () => openPlace({ kind: "conversation", slug, conversationId: makeHandoffId() });
  if (!hasTaker("conversation")) {
    stageChatPrefill(slug, text, appId);
    return open();
  }
  // A chat that is open with the same agent would take the question: it comes after the new conversation.
  open();
  setTimeout(() => stageChatPrefill(slug, text, appId), CHAT_OPENS_MS);
  return true;
}
