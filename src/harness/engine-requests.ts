import type { HarnessDesk, LaunchContext } from "./launch-contract";

/** One hanging request would hold the harness for ever. */
const TIMEOUT_MS = 30_000;
const RUN_TIMEOUT_MS = 120_000;

export interface EngineAnswer {
  status: number;
  ok: boolean;
  /** Undefined when it is no JSON. */
  body: unknown;
}

/** Asks the engine as the agent that this program was started for. It raises when no answer comes. */
export async function askEngine(
  { engineUrl, agentId, identityCredential }: LaunchContext,
  path: "/run" | "/presence" | "/turns/next" | `/turns/${string}`,
  body: object,
  fetchImpl: HarnessDesk["fetch"],
): Promise<EngineAnswer> {
  const response = await fetchImpl(`${engineUrl}/api/harness/agents/${encodeURIComponent(agentId)}${path}`, {
    method: "POST",
    headers: {
      "Content-Type": "application/json",
      Authorization: `Bearer ${identityCredential}`,
      "X-Qor-Launcher": "harness-v1",
    },
    body: JSON.stringify(body),
    // The credential goes to this engine and nowhere else.
    redirect: "manual",
    signal: AbortSignal.timeout(path === "/run" ? RUN_TIMEOUT_MS : TIMEOUT_MS),
  });
  const text = await response.text();
  return { status: response.status, ok: response.ok, body: parseOrNothing(text) };
}

function parseOrNothing(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
