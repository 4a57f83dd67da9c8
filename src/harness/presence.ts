/*
 * Keeps an agent present by sending heartbeats, and holds the rules by which both modes judge the
 * engine's answers. A status becomes a verdict to continue, retry or shut down; a retry feeds a
 * counter that a success sets back to zero. Waiting is done in short slices so that a stop is
 * noticed soon.
 */
import { askEngine } from "./engine-requests";
import type { HarnessDesk, LaunchContext } from "./launch-contract";

/** Presence is the agent's status: it lasts as long as this program is heard and accepted. */

const HEARTBEAT_INTERVAL_MS = 30_000;
const SLEEP_SLICE_MS = 250;
const MAX_TRANSIENT_FAILURES = 5;

/**
 * These end the program at once, as asking again would not help; other statuses outside 200 to 299
 * are retried.
 */
const REFUSALS = new Map([
  [401, "unauthorized"],
  [403, "terminated_or_revoked"],
  [409, "instance_conflict"],
]);

export type PresenceVerdict = { action: "continue" } | { action: "retry" } | { action: "shutdown"; reason: string };

export function classifyPresenceResponse(status: number): PresenceVerdict {
  const reason = REFUSALS.get(status);
  if (reason) return { action: "shutdown", reason };
  return { action: status >= 200 && status < 300 ? "continue" : "retry" };
}

/** How a mode ended. */
export type Stopped = { stopped: "signal" } | { stopped: "refused"; reason: string } | { stopped: "presence-lost" };

/** Gives true at the fifth failure in a row. */
export function createFailureCount(): { fail(): boolean; clear(): void } {
  let failures = 0;
  return {
    // Counts first and compares then, so calls one to four give false and the fifth gives true.
    fail: () => ++failures >= MAX_TRANSIENT_FAILURES,
    clear: () => {
      failures = 0;
    },
  };
}

/** Ends early when the program is told to stop. */
export async function nap(ms: number, { sleep }: Pick<HarnessDesk, "sleep">, shouldStop: () => boolean): Promise<void> {
  // A nap of 7,000 ms is 28 slices, with the stop flag read before each, so a stop waits for one
  // slice at most.
  for (let left = ms; left > 0 && !shouldStop(); left -= SLEEP_SLICE_MS) await sleep(Math.min(left, SLEEP_SLICE_MS));
}

export async function runHeartbeatLoop(
  context: LaunchContext,
  desk: Pick<HarnessDesk, "fetch" | "sleep">,
  shouldStop: () => boolean,
): Promise<Stopped> {
  const failures = createFailureCount();
  while (!shouldStop()) {
    // No answer at all becomes status 0, which is retried like a server error. The fifth in a row
    // ends the loop after four naps, about two minutes.
    const status = await askEngine(context, "/presence", {}, desk.fetch).then(
      (answer) => answer.status,
      () => 0,
    );
    const verdict = classifyPresenceResponse(status);
    if (verdict.action === "shutdown") return { stopped: "refused", reason: verdict.reason };
    if (verdict.action === "continue") failures.clear();
    else if (failures.fail()) return { stopped: "presence-lost" };
    await nap(HEARTBEAT_INTERVAL_MS, desk, shouldStop);
  }
  return { stopped: "signal" };
}
