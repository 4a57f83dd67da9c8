import type { AgentMind, Occasion, Stage, Turn } from "../agents/agent-mind";
import { QuietWork } from "../agents/quiet-work";
import { reportOn } from "../agents/report";
import { mostOpen, tooManyOpen } from "../agents/turn-limits";
import { elapsed } from "../core/clock";
import { newId } from "../core/ids";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";
import { HostFailure } from "./host-failure";
import { Launches } from "./launches";

/** A machine says nothing while it works, and gives up after five minutes. Before, it may look in vain for its session. */
const claimMs = 7 * 60_000;
const queueMs = 15 * 60_000;
const longestPrompt = 200_000;

/** A message to an agent that lives on somebody's machine, until that machine has answered it. */
export interface HostedTurn {
  id: string;
  agent: Agent;
  stage: Stage;
  prompt: string;
  /** Names its conversation for the host. */
  place: { channelId: string; parentId: string | null } | null;
  queuedAt: number;
  claimedAt: number | null;
  claims: number;
  /** How many letters its calls hold so far. */
  calls: number;
  settle(answer: string | HostFailure): void;
}

function wordsOf(occasion: Occasion): string {
  switch (occasion.kind) {
    case "message":
      return `${occasion.author} writes:\n${occasion.text}`;
    case "task": {
      const list = (title: string, items: string[]) => (items.length ? `\n${title}:\n- ${items.join("\n- ")}` : "");
      const { title, description, criteria, constraints } = occasion;
      return `Your task: ${title}\n${description}${list("It is done when", criteria)}${list("Keep to this", constraints)}`;
    }
    case "form":
      return `${occasion.author} filled in a form: ${JSON.stringify(occasion.values)}`;
    case "answer":
      return `You asked "${occasion.question.title}". The answer: ${JSON.stringify(occasion.answer)}`;
    case "decision":
      return reportOn(occasion.toolName, occasion.outcome);
  }
}

/** All that a host needs which knows nothing of the conversation yet. */
async function promptFor({ occasion, history, briefing, files, view }: Turn): Promise<string> {
  const read: string[] = [];
  let length = 0;
  for await (const { name, text } of files?.() ?? []) {
    read.push(`The file ${name}:\n${text}`);
    length += text.length;
    if (length > longestPrompt) break;
  }
  const { instructions, memory } = briefing?.() ?? {};
  const before = (history?.() ?? []).map(({ author, text }) => `${author}: ${text}`).join("\n\n");
  return [
    instructions && `What holds here:\n${instructions}`,
    memory && `What is remembered here:\n${memory}`,
    before && `What was said before:\n\n${before}`,
    ...read,
    view && `They are looking at: ${view}`,
    wordsOf(occasion),
  ]
    .filter(Boolean)
    .join("\n\n---\n\n");
}

/** Lets agents answer from their owner's machine; all others are left to the engine's own mind. */
export class HostedTurns implements AgentMind {
  readonly launches: Launches;
  private readonly turns = new Map<string, HostedTurn>();
  /** What a machine has the engine do once, by the agent's id. */
  private readonly runs: QuietWork;
  private readonly running = new Map<string, "running" | "ended">();
  private readonly watch: NodeJS.Timeout;

  constructor(
    private readonly engine: Engine,
    private readonly ownMind: AgentMind,
    /** How long a conversation stays open for a reply. */
    private readonly patienceMs = 5 * 60_000,
  ) {
    this.launches = new Launches(engine.store, engine.people);
    this.runs = new QuietWork(engine);
    this.watch = setInterval(() => this.look(), Math.min(1_000, patienceMs / 4));
    this.watch.unref();
  }

  /** Why a person can't write to an agent now; null when they can. */
  refusal(agent: Agent, person: Person): HostFailure | null {
    if (agent.turn_host !== "local") return null;
    const owner = agent.attestation?.attested_by_user_id;
    if (owner && owner !== person.id) return new HostFailure("dedicated_owner_only", "not_owner");
    if (agent.turn_host_fallback || this.launches.isLive(agent.id, "hosting")) return null;
    if (this.claimed(agent.id).length > 0) return null;
    return new HostFailure("dedicated_host_offline", agent.status === "draft" ? "draft" : "no_live_host");
  }

  async answer(turn: Turn, stage: Stage): Promise<void> {
    const { agent } = turn;
    const isHosted = this.launches.isLive(agent.id, "hosting") || this.claimed(agent.id).length > 0;
    if (agent.turn_host !== "local" || (!isHosted && agent.turn_host_fallback)) return this.ownMind.answer(turn, stage);
    if (!isHosted) throw new HostFailure("dedicated_host_offline", "no_live_host");
    const prompt = await promptFor(turn);
    stage.signal.throwIfAborted();
    if (prompt.length > longestPrompt) throw new HostFailure("dedicated_host_message_too_long", "message_too_long");
    stage.write(await this.queue(agent, prompt, stage));
  }

  private queue(agent: Agent, prompt: string, stage: Stage): Promise<string> {
    return new Promise((resolve, reject) => {
      const id = newId("turn");
      const stop = () => end(() => reject(stage.signal.reason));
      const end = (tell: () => void) => {
        this.turns.delete(id);
        stage.signal.removeEventListener("abort", stop);
        tell();
      };
      stage.signal.addEventListener("abort", stop, { once: true });
      this.turns.set(id, {
        ...{ id, agent, stage, prompt, place: stage.thread?.() ?? null },
        ...{ queuedAt: elapsed(), claimedAt: null, claims: 0, calls: 0 },
        settle: (answer) => end(() => (typeof answer === "string" ? resolve(answer) : reject(answer))),
      });
      stage.hostNews?.("queued");
    });
  }

  private claimed = (agentId: string) =>
    [...this.turns.values()].filter(({ agent, claimedAt }) => agent.id === agentId && claimedAt !== null);

  /** The next turn for the machine that asks. */
  claim(agentId: string): HostedTurn | null {
    this.launches.hear(agentId, "hosting");
    // It takes one at a time: what it had was lost on the line, before it came there or when it came back.
    for (const turn of this.claimed(agentId)) this.takeBack(turn);
    const next = [...this.turns.values()].find(({ agent, claimedAt }) => agent.id === agentId && claimedAt === null);
    if (!next) return null;
    next.claimedAt = elapsed();
    next.claims += 1;
    next.stage.hostNews?.("running");
    return next;
  }

  /** One that the machine of this agent works on. */
  find(agentId: string, turnId: string): HostedTurn | null {
    const turn = this.turns.get(turnId);
    return turn?.agent.id === agentId && turn.claimedAt !== null ? turn : null;
  }

  byId = (turnId: string): HostedTurn | null => this.turns.get(turnId) ?? null;

  /** A new launch takes over what the one before has not finished. */
  launch(agentId: string, startedBy: string | null): string {
    for (const turn of this.claimed(agentId)) turn.claimedAt = null;
    this.running.delete(agentId);
    return this.launches.begin(agentId, startedBy);
  }

  /** Runs an agent once, on the engine, for a machine that stays present meanwhile. */
  runOnce(agent: Agent, startedBy: string | null, text: string): string {
    if (this.runs.openWith(agent.id) >= mostOpen) throw new Refusal(429, tooManyOpen);
    const runId = newId("trc");
    const author = (startedBy && this.engine.people.byId(startedBy)?.name) || "Administrator";
    this.running.set(agent.id, "running");
    this.launches.hear(agent.id, "present");
    this.runs.begin({
      // Whatever its turns do, this one is the engine's.
      origin: {
        agent: { ...agent, turn_host: "engine" },
        ...{ startedBy, channelId: null, parentId: null, conversationId: null },
      },
      occasion: { kind: "message", author, text },
      runId,
      key: agent.id,
      onEnd: () => void this.running.set(agent.id, "ended"),
    });
    return runId;
  }

  /** Whether a machine is still wanted; its run may have ended. */
  keepPresent(agentId: string): boolean {
    if (this.running.get(agentId) === "ended") return false;
    this.launches.hear(agentId, "present");
    return true;
  }

  /** Ends waits that lead to nothing. */
  private look(): void {
    const now = elapsed();
    for (const turn of [...this.turns.values()]) {
      const { agent, stage, queuedAt, claimedAt, claims } = turn;
      const isOverdue = now - queuedAt > this.patienceMs;
      if (claimedAt === null) {
        const isThere = this.launches.isLive(agent.id, "hosting") || this.launches.isStarting(agent.id);
        const isGone = !isThere && this.claimed(agent.id).length === 0;
        if (isGone) turn.settle(new HostFailure("dedicated_host_offline", claims ? "lost_mid_turn" : "went_offline"));
        else if ((isOverdue && stage.leave) || now - queuedAt > queueMs)
          turn.settle(new HostFailure("dedicated_host_no_reply", "not_picked_up"));
      } else if (now - claimedAt > claimMs) this.takeBack(turn);
      else if (isOverdue) stage.leave?.(new HostFailure("dedicated_host_no_reply", "still_running"));
    }
  }

  /** Lets a turn be claimed once more. */
  private takeBack(turn: HostedTurn): void {
    if (turn.claims > 1) turn.settle(new HostFailure("dedicated_host_failed", "queue_lapsed"));
    else turn.claimedAt = null;
  }

  async close(): Promise<void> {
    clearInterval(this.watch);
    await this.runs.close();
  }
}
