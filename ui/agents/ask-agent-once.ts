import { fetchWithTimeout, readableError, safePath } from "@core";

const TIMEOUT_MS = 60_000;

/** One question to an agent, outside of any conversation, and its whole answer as text. */
export async function askAgentOnce(agentSlug: string, message: string, timeout = TIMEOUT_MS): Promise<string> {
  // The answer streams in, and the request layer's own limit ends where it begins.
  const leave = new AbortController();
  const timer = setTimeout(() => leave.abort(), timeout);
  try {
    const response = await fetchWithTimeout(safePath`/api/chat/${agentSlug}`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ message }),
      signal: leave.signal,
      timeout,
      isLong: true,
    });
    if (!response.ok) throw new Error(`Agent error (${response.status})`);
    const answer = (await response.text()).trim();
    if (!answer) throw new Error("Empty response from agent");
    return answer;
  } catch (failure) {
    throw readableError(failure, timeout);
  } finally {
    clearTimeout(timer);
  }
}
