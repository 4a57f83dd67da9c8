import { API_BASE, userHeaders } from "@core";

export const chatUrl = (agentSlug: string): string => `${API_BASE}/api/chat/${encodeURIComponent(agentSlug)}`;

/** A reply goes on when its reader leaves, so the agent has to hear of "Stop" by itself. */
export function stopTurn(agentSlug: string, messageId: string | undefined): void {
  const headers = userHeaders();
  // Whoever signs out wants the answer when they are back.
  if (!("Authorization" in headers)) return;
  const init = { method: "POST", headers: { ...headers, "Content-Type": "application/json" } };
  // The engine that knows no such request takes the closed connection for it.
  fetch(`${chatUrl(agentSlug)}/stop`, { ...init, body: JSON.stringify({ messageId }) }).catch(() => undefined);
}
