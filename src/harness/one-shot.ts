/*
 * Starts one run of the agent on the engine from the command line's message, then sends heartbeats
 * until it is stopped, refused or unheard. Nothing is asked of the engine before both message and
 * identity are there. Reading the identity and turning an ending into an exit code are shared with
 * the hosting mode.
 */
import { isRecord } from "../shared/is-record";
import { messageOf } from "../shared/message-of";
import { askEngine } from "./engine-requests";
import { EXIT, type HarnessDesk, type LaunchContext, parseLaunchEnv } from "./launch-contract";
import { runHeartbeatLoop, type Stopped } from "./presence";

const MAX_REFUSAL_CHARS = 500;

/** Null, with a line in the log, when the environment holds no identity. */
export function readIdentity({ env, log }: HarnessDesk): LaunchContext | null {
  try {
    return parseLaunchEnv(env);
  } catch (error) {
    log(`launch refused: ${messageOf(error)}`);
    return null;
  }
}

export function exitCodeOf(end: Stopped, log: HarnessDesk["log"]): number {
  if (end.stopped === "signal") {
    log("stopped by signal — presence will lapse (presence-is-status)");
    return EXIT.stopped;
  }
  if (end.stopped === "refused") {
    log(`engine refused this instance (${end.reason}) — exiting`);
    return EXIT.refused;
  }
  log("presence lost (transient budget exhausted) — exiting rather than acting unproven");
  return EXIT.presenceLost;
}

/** The engine runs the agent once on a message; this program then keeps the agent present. */
export async function harnessMain(args: string[], desk: HarnessDesk): Promise<number> {
  const { log } = desk;
  // The words are joined by spaces, so "count" and "the probes" become "count the probes".
  const message = args.join(" ").trim();
  if (!message) {
    log("usage: launch-agent <message>  (identity triple via env — see docs/launcher-contract-v1.md)");
    return EXIT.usage;
  }
  const context = readIdentity(desk);
  if (!context) return EXIT.usage;
  // Not caught here: a request that fails outright ends the program through the launcher's own
  // handler, with code 1.
  const { ok, status, body } = await askEngine(context, "/run", { message }, desk.fetch);
  if (!ok) {
    // The credential is replaced before the cut, which could otherwise leave a part of it that no
    // longer matches. Null stands in for an absent body because stringify would give undefined.
    const said = JSON.stringify(body ?? null).replaceAll(context.identityCredential, "[redacted]");
    log(`run refused (${status}): ${said.slice(0, MAX_REFUSAL_CHARS)}`);
    return EXIT.runRefused;
  }
  const execution = isRecord(body) && body.executionId ? ` — execution ${body.executionId}` : "";
  log(`running as agent ${context.agentId}${execution}; heartbeating presence (Ctrl-C to stop)`);
  let stopping = false;
  desk.onSigint(() => {
    stopping = true;
  });
  return exitCodeOf(await runHeartbeatLoop(context, desk, () => stopping), log);
}
