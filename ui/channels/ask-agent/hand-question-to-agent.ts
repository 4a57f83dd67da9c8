import { goTo, setPendingAgentOpen, stageChatPrefill } from "@core";

/** The agent that questions go to where no other suits better. */
export { ORCHESTRATOR_SLUG as ORCHESTRATOR_AGENT_SLUG } from "@core";

const LOOK_EVERY_MS = 150;
const LOOK_FOR_MS = 15_000;
const SHELL_SETTLES_MS = 500;
const CHAT_OPENS_MS = 400;

const randomText = () => Math.random().toString(36).slice(2, 12);

/** An id for a conversation that does not exist yet. */
export const makeHandoffId = (random = randomText()): string => `lib-${Date.now().toString(36)}-${random}`.slice(0, 64);

/** The shell with the agents' chats; other pages and what floats above them have none. */
const isChatViewOnScreen = () => document.querySelector(".shell") !== null;

/** The question comes after the conversation: a chat that is open with the same agent would take it. */
function openConversation(slug: string, conversationId: string, text: string) {
  const detail = { slug, conversationId };
  window.dispatchEvent(new CustomEvent("qor:navigate-agent-conversation", { detail }));
  setTimeout(() => stageChatPrefill(slug, text), CHAT_OPENS_MS);
}

function whenChatViewIsOnScreen(run: () => void) {
  const giveUpAt = Date.now() + LOOK_FOR_MS;
  const timer = setInterval(() => {
    const isThere = isChatViewOnScreen();
    if (isThere || Date.now() >= giveUpAt) clearInterval(timer);
    if (isThere) setTimeout(run, SHELL_SETTLES_MS);
  }, LOOK_EVERY_MS);
}

/**
 * Opens a new conversation with an agent whose message box holds the text. Nothing is sent. `viaRoute` is for a page that
 * the chat takes the place of.
 */
export function handQuestionToAgent(
  slug: string,
  text: string,
  navigate: (route: string) => void = goTo,
  { viaRoute = false } = {},
): boolean {
  if (!slug) return false;
  const conversationId = makeHandoffId();
  const open = () => openConversation(slug, conversationId, text);
  if (viaRoute) {
    navigate("/chat");
    whenChatViewIsOnScreen(open);
    return true;
  }
  if (isChatViewOnScreen()) {
    open();
    return true;
  }
  stageChatPrefill(slug, text);
  if (!setPendingAgentOpen(slug, conversationId)) return false;
  navigate("/chat");
  return true;
}
