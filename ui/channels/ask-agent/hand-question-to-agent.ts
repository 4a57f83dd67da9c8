import { hasTaker, makeHandoffId, openPlace, stageChatPrefill } from "@core";

/** The agent that questions go to where no other suits better. */
export { ORCHESTRATOR_SLUG as ORCHESTRATOR_AGENT_SLUG } from "@core";

const CHAT_OPENS_MS = 400;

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
