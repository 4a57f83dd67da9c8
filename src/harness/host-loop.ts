/*
 * Claims an agent's turns from the engine, has each one run on this computer and posts the result
 * back. hostMain reads the identity and starts runHostLoop, which gives a claimed turn to takeTurn
 * and waits for it, so two turns of one loop never overlap. The claim requests also show whether
 * the engine still accepts this program: their status is judged by the same rules as a presence
 * heartbeat. The interrupt handler shares one flag with the loop and stops nothing by itself.
 */
import { isRecord } from "../shared/is-record";
import { askEngine } from "./engine-requests";
import { EXIT, type HarnessDesk, type LaunchContext } from "./launch-contract";
import { exitCodeOf, readIdentity } from "./one-shot";
import { classifyPresenceResponse, createFailureCount, nap, type Stopped } from "./presence";
import { mintRelayGrant, type RelayOutcome } from "./relay-grant";

const HOST_POLL_INTERVAL_MS = 7_000;
const MAX_FAILURE_CHARS = 400;

/** A message to the agent that this computer answers. */
export interface HostedTurn {
  id: string;
  prompt: string;
  systemPrompt: string | null;
  /** Name its conversation; without a channel it has none. */
  channelId: string | null;
  parentId: string | null;
}

/**
 * Posted as it stands as the body of the completion request, so its key tells the engine whether
 * the turn succeeded.
 */
export type HostedTurnResult = { content: string } | { failed: string };

export interface HostDesk extends HarnessDesk {
  now(): number;
  runTurn(turn: HostedTurn, relay: RelayOutcome): Promise<HostedTurnResult>;
}

const textOrNull = (value: unknown) => (value === undefined || value === null ? null : String(value));

/** Null when nothing waits. */
function readTurn(body: unknown): HostedTurn | null {
  const turn = isRecord(body) ? body.turn : null;
  if (!isRecord(turn)) return null;
  return {
    id: String(turn.id ?? ""),
    prompt: String(turn.prompt ?? ""),
    systemPrompt: textOrNull(turn.system_prompt),
    channelId: textOrNull(turn.channel_id),
    parentId: textOrNull(turn.parent_id),
  };
}

/** Claims the agent's turns one after another, until it is stopped, refused, or no longer heard. */
export async function runHostLoop(context: LaunchContext, desk: HostDesk, shouldStop: () => boolean): Promise<Stopped> {
  const failures = createFailureCount();
  while (!shouldStop()) {
    // A request that fails becomes null and then status 0, which counts as a transient failure
    // instead of ending the loop.
    const answer = await askEngine(context, "/turns/next", {}, desk.fetch).catch(() => null);
    const verdict = classifyPresenceResponse(answer?.status ?? 0);
    if (verdict.action === "shutdown") return { stopped: "refused", reason: verdict.reason };
    if (verdict.action === "continue") failures.clear();
    else if (failures.fail()) return { stopped: "presence-lost" };
    const turn = verdict.action === "continue" ? readTurn(answer?.body) : null;
    const refusal = turn && (await takeTurn(turn, context, desk));
    if (refusal) return { stopped: "refused", reason: refusal };
    // After a turn the next claim follows at once; only an empty queue or a failed claim waits.
    // Five failures in a row therefore span four naps, about 28 seconds besides the requests.
    if (!turn) await nap(HOST_POLL_INTERVAL_MS, desk, shouldStop);
  }
  return { stopped: "signal" };
}

/** Gives the reason when the engine wants nothing more of this program. */
async function takeTurn(turn: HostedTurn, context: LaunchContext, desk: HostDesk): Promise<string | null> {
  const { log } = desk;
  log(`turn ${turn.id} claimed — running locally`);
  // A grant that cannot be fetched does not cost the turn, which then runs without the relay's
  // tools.
  const relay = await mintRelayGrant(context, turn.id, desk).catch(() => ({ kind: "none" }) as const);
  // A throwing driver becomes a failed result, so the completion is still posted.
  const result = await desk.runTurn(turn, relay).catch((error: unknown) => ({
    failed: error instanceof Error ? error.message.slice(0, MAX_FAILURE_CHARS) : "local driver crashed",
  }));
  const path = `/turns/${encodeURIComponent(turn.id)}/complete` as const;
  const answer = await askEngine(context, path, result, desk.fetch).catch(() => null);
  if (!answer) {
    log(`turn ${turn.id} post-back failed — claim TTL will requeue it`);
    return null;
  }
  const verdict = classifyPresenceResponse(answer.status);
  if (verdict.action === "shutdown") return verdict.reason;
  log(`turn ${turn.id} ${"content" in result ? "completed" : "failed"} (post ${answer.status})`);
  return null;
}

export async function hostMain(desk: HostDesk): Promise<number> {
  const context = readIdentity(desk);
  if (!context) return EXIT.usage;
  let stopping = false;
  // Only the flag is set, so a running turn is finished and posted before the loop looks at it.
  desk.onSigint(() => {
    stopping = true;
  });
  desk.log(`hosting agent ${context.agentId} — polling for turns (Ctrl-C to stop)`);
  return exitCodeOf(await runHostLoop(context, desk, () => stopping), desk.log);
}
