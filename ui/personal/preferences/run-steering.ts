/*
 * Reads and writes the user's run steering setting through one endpoint. Saving is a fetch with a
 * PUT in its init, so both share the headers, the reading of the status and the parsing of the
 * answer. Failures come back as results and not as exceptions, and a save folds them into one
 * value to show.
 */
import { fetchWithTimeout, userHeaders } from "@core";
import { z } from "zod";

/**
 * A missing or malformed flag counts as false. For enabled there is no such fallback: without a
 * boolean there the whole answer is refused.
 */
const flag = z.boolean().catch(false);

const runSteeringPrefs = z.object({
  enabled: z.boolean(),
  available: flag,
  replies: flag,
  /** Where the user is connected. */
  channels: z.object({ slack: flag, telegram: flag }).catch({ slack: false, telegram: false }),
});

/** Whether answers to a run's card in Slack or Telegram guide the running agent. */
export type RunSteeringPrefs = z.infer<typeof runSteeringPrefs>;

export type RunSteeringResult =
  | { kind: "ok"; prefs: RunSteeringPrefs }
  /** The feature is not there for this user. */
  | { kind: "hidden" }
  | { kind: "error"; message: string };

const error = (message: string): RunSteeringResult => ({ kind: "error", message });

export async function fetchRunSteering(
  init: RequestInit = {},
  fetcher: typeof fetchWithTimeout = fetchWithTimeout,
): Promise<RunSteeringResult> {
  try {
    // Headers accepts each form that init.headers may have. Spreading a Headers instance directly
    // would copy nothing.
    const headers = { ...userHeaders(), ...Object.fromEntries(new Headers(init.headers)) };
    const response = await fetcher("/api/user/run-steering", { ...init, headers });
    if (response.status === 404 || response.status === 503) return { kind: "hidden" };
    if (!response.ok) return error(`Could not reach the server (${response.status}).`);
    const prefs = runSteeringPrefs.safeParse(await response.json()).data;
    if (!prefs) return error("Unexpected response from the server.");
    // An answer without available ends up hidden as well, since the flag falls back to false.
    return prefs.available ? { kind: "ok", prefs } : { kind: "hidden" };
  } catch {
    return error("Could not reach the server.");
  }
}

export interface SavedRunSteering {
  prefs: RunSteeringPrefs;
  error: string | null;
  hidden: boolean;
}

/** What to show after a save: the engine's answer, or what stood before. */
export async function saveRunSteering(
  previous: RunSteeringPrefs,
  enabled: boolean,
  fetcher?: typeof fetchWithTimeout,
): Promise<SavedRunSteering> {
  const init = { method: "PUT", headers: { "Content-Type": "application/json" }, body: JSON.stringify({ enabled }) };
  const result = await fetchRunSteering(init, fetcher);
  return {
    prefs: result.kind === "ok" ? result.prefs : previous,
    error: result.kind === "error" ? result.message : null,
    hidden: result.kind === "hidden",
  };
}
