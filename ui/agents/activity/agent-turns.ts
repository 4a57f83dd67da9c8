/*
 * Keeps the live turns of each agent, one for each pair of channel and parent message. A call or
 * an accepted frame opens a turn, further frames move it on, and it ends with a completion or
 * after long silence. Frames are dated on the agent's clock, so the store learns the difference to
 * its own and applies it only when it builds views. Those views are cached by channel, and
 * whatever alters a turn, the offset or the connection state must drop the lists concerned.
 */
import type { AgentActivityEvent } from "./agent-activity-event";

export type AgentActivity = "streaming" | "tool" | "thinking";

export interface ToolLogEntry {
  tool: string;
  at: number;
}

interface TurnProgress {
  agentSlug: string;
  channelSlug: string;
  parentId: string | null;
  /**
   * When the last frame or the call came in on this computer's clock, not the time written in the
   * frame.
   */
  lastSignalAt: number;
  /** Somebody called the agent, and it has not answered yet. */
  starting: boolean;
  activity: AgentActivity;
  step?: number;
  maxSteps?: number;
  tool?: string;
  /**
   * Replaced by a new array on each addition, since views already handed out share it.
   */
  log: readonly ToolLogEntry[];
}

/** One live turn as the store keeps it. */
export interface AgentTurnState extends TurnProgress {
  startedAtRaw: number;
  /** Whose clock `startedAtRaw` is on. */
  domain: "agent" | "desktop";
}

/** One live turn as screens see it; every time is on this computer's clock. */
export interface AgentTurnView extends TurnProgress {
  anchorAt: number;
  connectionLost: boolean;
}

/** Keeps late frames of a finished turn from bringing it back. */
interface Completion {
  time: number | null;
  arrivedAt: number;
  /**
   * The agent's offset as it was at the end; the live one may shrink later.
   */
  offset: number | null;
}

interface Agent {
  turns: Map<string, AgentTurnState>;
  /**
   * Runs from the oldest completion to the newest, which the pruning in `noteCompletion` relies
   * on.
   */
  completed: Map<string, Completion>;
  /** The last accepted event of each channel. */
  last: Map<string, { time: number; seq: number }>;
  /** The smallest known difference between this clock and the agent's. */
  offset: number | null;
  connectionLost: boolean;
}

/**
 * Between 120 and 180 seconds of silence the connection counts as lost and nothing is dropped, so
 * an agent's only turn goes at 180 seconds. The 150 seconds take effect by themselves when another
 * turn of the same agent is still giving signals.
 */
const LOST_AFTER_MS = 120_000;
const LOST_UNTIL_MS = 180_000;
const DROP_AFTER_MS = 150_000;
const MAX_COMPLETIONS = 64;
const COMPLETION_TTL_MS = LOST_UNTIL_MS + DROP_AFTER_MS;
const MAX_LOG = 20;

/** Every empty answer is this one, so that what reads it does not draw again. */
export const NO_TURNS: readonly AgentTurnView[] = [];

const ACTIVITIES: Record<Exclude<AgentActivityEvent["type"], "agent_complete">, AgentActivity> = {
  agent_token: "streaming",
  agent_tool_call: "tool",
  agent_tool_result: "thinking",
  agent_status: "thinking",
};

/**
 * Null, undefined and empty parents share one key, the channel's top level.
 */
const turnKey = (channelSlug: string, parentId: string | null | undefined) => `${channelSlug}\0${parentId ?? ""}`;

const byAgentAndParent = (one: AgentTurnView, other: AgentTurnView) =>
  one.agentSlug.localeCompare(other.agentSlug) || (one.parentId ?? "").localeCompare(other.parentId ?? "");

/** The turns that agents have under way, made from their frames. Each change tells whether there is something new. */
export class AgentTurns {
  private readonly agents = new Map<string, Agent>();
  /** By channel; a change empties only the lists of the agent's own channels. */
  private readonly lists = new Map<string, readonly AgentTurnView[]>();

  constructor(private readonly now: () => number) {}

  inChannel(slug: string): readonly AgentTurnView[] {
    const known = this.lists.get(slug);
    if (known) return known;
    // The offset is added here and not stored in the turn, so a better one corrects all views at
    // once. A raw start of 40,000 with an offset of 60,000 shows as 100,000; as long as no offset
    // is known, the raw value is used.
    const views = [...this.agents.values()].flatMap(({ turns, offset, connectionLost }) =>
      [...turns.values()]
        .filter(({ channelSlug }) => channelSlug === slug)
        .map(({ startedAtRaw, domain, ...turn }) => ({
          ...turn,
          anchorAt: domain === "agent" ? startedAtRaw + (offset ?? 0) : startedAtRaw,
          connectionLost,
        })),
    );
    const list = views.length ? views.sort(byAgentAndParent) : NO_TURNS;
    this.lists.set(slug, list);
    return list;
  }

  isWorking(agentSlug: string): boolean {
    return Boolean(this.agents.get(agentSlug)?.turns.size);
  }

  clear(): void {
    this.agents.clear();
    this.lists.clear();
  }

  invoke(channelSlug: string, agentSlug: string, parentId: string | null | undefined): boolean {
    const agent = this.agent(agentSlug);
    const key = turnKey(channelSlug, parentId);
    // A second call to a turn under way changes nothing, so its start and its progress are kept.
    if (agent.turns.has(key)) return false;
    agent.completed.delete(key);
    this.start(agent, key, {
      agentSlug,
      channelSlug,
      parentId: parentId || null,
      startedAtRaw: this.now(),
      domain: "desktop",
      lastSignalAt: this.now(),
      starting: true,
      activity: "thinking",
      log: [],
    });
    return true;
  }

  ingest(event: AgentActivityEvent): boolean {
    const agent = this.agent(event.agentSlug);
    // Repeats are turned away before they can touch anything. The offset is learned next, because
    // `progress` uses it to convert a start.
    if (!this.isNew(agent, event)) return false;
    const offsetChanged = this.learnOffset(agent, event.time);
    if (event.type === "agent_complete") {
      this.complete(agent, event);
      return true;
    }
    // A refused frame can still have improved the offset, which moves the anchors of the agent's
    // other turns and so is news as well.
    return this.progress(agent, event, ACTIVITIES[event.type]) || offsetChanged;
  }

  /** Ends turns that have fallen silent, unless the agent waits for a person. */
  tick(isParked: (channelSlug: string, agentSlug: string) => boolean): boolean {
    let changed = false;
    for (const [slug, agent] of this.agents) {
      if (agent.turns.size === 0) continue;
      const now = this.now();
      // Counted from the latest signal of all the agent's turns, so one active turn keeps the
      // connection alive for the rest. The check above matters, as the maximum of no values would
      // make the silence infinite.
      const silence = now - Math.max(...Array.from(agent.turns.values(), ({ lastSignalAt }) => lastSignalAt));
      const lost = silence > LOST_AFTER_MS && silence < LOST_UNTIL_MS;
      if (lost !== agent.connectionLost) {
        agent.connectionLost = lost;
        this.refresh(agent);
        changed = true;
      }
      if (lost) continue;
      for (const [key, { lastSignalAt, channelSlug }] of agent.turns) {
        if (now - lastSignalAt <= DROP_AFTER_MS || isParked(channelSlug, slug)) continue;
        agent.turns.delete(key);
        // The list is dropped along with the turn; otherwise the cached view would keep showing
        // it.
        this.lists.delete(channelSlug);
        changed = true;
      }
    }
    return changed;
  }

  private agent(slug: string): Agent {
    const known = this.agents.get(slug);
    if (known) return known;
    const agent = { turns: new Map(), completed: new Map(), last: new Map(), offset: null, connectionLost: false };
    this.agents.set(slug, agent);
    return agent;
  }

  private refresh(agent: Agent): void {
    // Finds the channels through the live turns, so it cannot help for a turn already removed;
    // such places drop the list themselves.
    for (const { channelSlug } of agent.turns.values()) this.lists.delete(channelSlug);
  }

  private start(agent: Agent, key: string, turn: AgentTurnState): void {
    // `tick` passes over agents without turns, so a flag left from the last turn would otherwise
    // mark the new one as lost.
    if (agent.turns.size === 0) agent.connectionLost = false;
    agent.turns.set(key, turn);
    this.lists.delete(turn.channelSlug);
  }

  /** Frames may come twice after a reconnect. */
  private isNew(agent: Agent, { channelSlug, time, seq }: AgentActivityEvent): boolean {
    // An undated frame cannot be put in order, so it is let through and leaves the last position
    // as it was.
    if (time === null) return true;
    const last = agent.last.get(channelSlug);
    // After time 10 with `seq` 3, another 10/3 and a 9/8 are refused, while 10/4 and 11/0 pass.
    if (last && (time < last.time || (time === last.time && seq <= last.seq))) return false;
    agent.last.set(channelSlug, { time, seq });
    return true;
  }

  private learnOffset(agent: Agent, time: number | null): boolean {
    if (time === null) return false;
    // The difference holds the gap between the clocks plus the time the frame took to arrive.
    // Delay can only add to it, so the smallest value is the closest: of 60,250, 60,100 and 60,400
    // the second is kept.
    const offset = this.now() - time;
    if (agent.offset !== null && offset >= agent.offset) return false;
    agent.offset = offset;
    this.refresh(agent);
    return true;
  }

  private complete(agent: Agent, { channelSlug, parentId, time }: AgentActivityEvent): void {
    const ended = (key: string) => {
      agent.turns.delete(key);
      this.lists.delete(channelSlug);
      this.noteCompletion(agent, key, time);
    };
    // With a named parent just that turn ends. If the agent has no turn at all, the marker is
    // still set, so that late frames do not open one.
    if (parentId !== undefined || agent.turns.size === 0) ended(turnKey(channelSlug, parentId));
    else {
      for (const [key, turn] of agent.turns) {
        if (turn.channelSlug === channelSlug) ended(key);
      }
    }
  }

  private noteCompletion({ completed, offset }: Agent, key: string, time: number | null): void {
    const arrivedAt = this.now();
    // Setting an existing key would leave it at its old place in the Map; deleting it first moves
    // it to the end.
    completed.delete(key);
    completed.set(key, { time, arrivedAt, offset });
    for (const [oldest, marker] of completed) {
      // A marker goes only when there are more than 64 and it is older than 330 seconds, so a busy
      // agent may hold more for a while. The first one to be kept ends the loop, as all after it
      // are newer.
      if (completed.size <= MAX_COMPLETIONS || arrivedAt - marker.arrivedAt <= COMPLETION_TTL_MS) break;
      completed.delete(oldest);
    }
  }

  private progress(agent: Agent, event: AgentActivityEvent, activity: AgentActivity): boolean {
    const { agentSlug, channelSlug, parentId = null, time } = event;
    const now = this.now();
    const key = turnKey(channelSlug, parentId);
    const known = agent.turns.get(key);
    if (!known && !isLaterTurn(agent.completed.get(key), time)) return false;

    // A new turn falls back on the time of its first frame; for a known one, null means that the
    // frame says nothing about the start.
    const startedAt = event.startedAt ?? (known ? null : time);
    const before: AgentTurnState = known ?? {
      agentSlug,
      channelSlug,
      parentId,
      startedAtRaw: startedAt ?? now,
      domain: startedAt === null ? "desktop" : "agent",
      lastSignalAt: now,
      starting: false,
      activity,
      log: [],
    };
    const turn: AgentTurnState = { ...before, lastSignalAt: now, starting: false, activity };
    // The first dated frame moves a called turn to the agent's clock. Without a stated start the
    // offset is subtracted, so the shown time does not jump: 100,000 less 60,000 is kept as
    // 40,000, and the view adds 60,000 again. Later frames no longer move the start.
    if (before.domain === "desktop" && time !== null) {
      turn.startedAtRaw = startedAt ?? before.startedAtRaw - (agent.offset ?? 0);
      turn.domain = "agent";
    }
    if (event.type === "agent_status") {
      turn.step = event.step ?? before.step;
      turn.maxSteps = event.maxSteps ?? before.maxSteps;
    }
    // Clearing the tool lets the next call of the same one be logged again. A repeated or unnamed
    // call keeps the current tool and adds no entry.
    if (activity !== "tool") turn.tool = undefined;
    else if (event.toolName && event.toolName !== before.tool) {
      turn.tool = event.toolName;
      turn.log = [...before.log, { tool: event.toolName, at: now }].slice(-MAX_LOG);
    }
    this.start(agent, key, turn);
    return true;
  }
}

/** Whether a frame after a completion can only belong to another turn. */
function isLaterTurn(completion: Completion | undefined, time: number | null): boolean {
  if (!completion) return true;
  // An undated frame cannot prove that it belongs to a new turn, so after a completion only a call
  // or a dated frame opens one.
  if (time === null) return false;
  if (completion.time !== null) return time > completion.time;
  // The end had no time of its own, so the frame is moved to this clock and compared with the
  // arrival. With an offset of 60,000 and an arrival at 100,000, a frame of 41,000 passes and one
  // of 39,000 does not.
  return completion.offset !== null && time + completion.offset > completion.arrivedAt;
}
