import { API_BASE, userHeaders } from "@core";

export const chatUrl = (agentSlug: string): string => `${API_BASE}/api/chat/${encodeURIComponent(agentSlug)}`;

/** A reply goes on when its reader leaves, so the agent has to hear of "Stop" by itself. Gives whether it has. */
export async function stopTurn(agentSlug: string, messageId: string | undefined): Promise<boolean> {
  const headers = userHeaders();
  // Whoever signs out wants the answer when they are back.
  if (!("Authorization" in headers)) return false;
  const init = { method: "POST", headers: { ...headers, "Content-Type": "application/json" } };
  return fetch(`${chatUrl(agentSlug)}/stop`, { ...init, body: JSON.stringify({ messageId }) }).then(
    ({ ok }) => ok,
    () => false,
  );
}
