import type { Environment } from "../shared/reserved-env-keys";

/** Who a harness is, from its launcher's environment. It is kept in memory only. */
export interface LaunchContext {
  engineUrl: string;
  agentId: string;
  identityCredential: string;
}

export class LaunchContractError extends Error {
  readonly code = "LAUNCH_CONTRACT_INVALID";
  override readonly name = "LaunchContractError";
}

/** https with a host, and nobody's name or password in front of it. */
const ENGINE_URL = /^https:\/\/[^/?#@]+(?:[/?#].*)?$/is;

/** Without a proven identity nothing starts. */
export function parseLaunchEnv(env: Environment): LaunchContext {
  const engineUrl = (env.QOR_ENGINE_URL ?? "").trim();
  if (!ENGINE_URL.test(engineUrl))
    throw new LaunchContractError("QOR_ENGINE_URL must be an https:// URL with no userinfo");
  const agentId = (env.QOR_AGENT_ID ?? "").trim();
  if (!agentId) throw new LaunchContractError("QOR_AGENT_ID is required");
  const identityCredential = env.QOR_AGENT_IDENTITY_CREDENTIAL ?? "";
  if (!identityCredential.trim())
    throw new LaunchContractError("QOR_AGENT_IDENTITY_CREDENTIAL is empty — refusing to launch (identity fail-closed)");
  return { engineUrl: engineUrl.replace(/\/+$/, ""), agentId, identityCredential };
}

/** With these the program ends, and its launcher tells from them what happened. */
export const EXIT = { stopped: 0, failed: 1, usage: 2, runRefused: 3, refused: 4, presenceLost: 5 } as const;

/** What every mode needs of the world around it. */
export interface HarnessDesk {
  env: Environment;
  log(line: string): void;
  onSigint(handler: () => void): void;
  fetch: typeof fetch;
  sleep(ms: number): Promise<unknown>;
}
