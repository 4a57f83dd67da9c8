import { API_BASE, showToast, userHeaders } from "@core";

export const chatUrl = (agentSlug: string): string => `${API_BASE}/api/chat/${encodeURIComponent(agentSlug)}`;

/** A line that has just died takes requests for minutes without a word. */
const PATIENCE_MS = 5000;
const PAUSE_MS = 2000;
const TRIES_FOR_MS = 5 * 60_000;

/** Messages whose answer is to be stopped, as long as the agent has not heard it. */
const unheard = new Set<string>();

/** Whoever sends a message again wants its answer after all. */
export const forgetStop = (messageId: string): void => void unheard.delete(messageId);

/**
 * A reply goes on when its reader leaves, so the agent has to hear of "Stop" by itself. What it does cannot be taken back:
 * it is told again until it has heard.
 */
export async function stopTurn(agent: { slug: string; name: string }, messageId: string): Promise<void> {
  unheard.add(messageId);
  const begun = Date.now();
  for (let isFirst = true; unheard.has(messageId) && Date.now() - begun < TRIES_FOR_MS; isFirst = false) {
    const headers = userHeaders();
    // Whoever signs out wants the answer when they are back.
    if (!("Authorization" in headers)) break;
    const isHeard = await fetch(`${chatUrl(agent.slug)}/stop`, {
      method: "POST",
      headers: { ...headers, "Content-Type": "application/json" },
      body: JSON.stringify({ messageId }),
      signal: AbortSignal.timeout(PATIENCE_MS),
    }).then(
      ({ status }) => status < 500 && status !== 429,
      () => false,
    );
    if (isHeard) break;
    if (isFirst) showToast(`${agent.name} has not heard “Stop” yet. Trying again…`, { tone: "danger" });
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
  unheard.delete(messageId);
}
