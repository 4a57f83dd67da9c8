import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { hasEnded } from "../runs/run";
import type { Place } from "./channel-stage";
import { postReply, unfinished } from "./post-reply";
import type { TurnClock } from "./turn-clock";

interface OpenTurn {
  id: string;
  channelId: string;
  agentSlug: string;
  parentId: string | null;
  /** What the agent has written so far, or nearly so. */
  text?: string;
}

/** The turns that are under way or wait for their agent. They outlive the engine, so that its next start can end them. */
export class OpenTurns {
  private readonly turns: Records<OpenTurn>;

  constructor(
    private readonly engine: Engine,
    private readonly clock: TurnClock,
  ) {
    this.turns = recordsOf(engine.store, "agent_turn");
  }

  begin(id: string, { channel, agent, parentId }: Place): void {
    this.turns.put(channel.id, { id, channelId: channel.id, agentSlug: agent.slug, parentId });
  }

  keepWords(id: string, text: string): void {
    const turn = this.turns.get(id);
    if (turn) this.turns.put(turn.channelId, { ...turn, text });
  }

  end(id: string): void {
    this.turns.remove(id);
  }

  /** Tells the pages that turns of an earlier start are over; without it their agents would seem to work on. */
  endInterrupted(): void {
    for (const turn of this.turns.list()) this.engine.store.write(() => this.giveUp(turn));
  }

  private giveUp({ id, channelId, agentSlug, parentId, text = "" }: OpenTurn): void {
    this.end(id);
    const { hub, channels, agents, runs } = this.engine;
    const channel = channels.byId(channelId);
    if (!channel) return;
    const agent = agents.find(agentSlug);
    const run = runs.get(id);
    // One that waits for a person goes on when they answer.
    const isOver = !run || hasEnded(run);
    const words = isOver ? `${text}${text && "\n\n"}I could not finish this: the engine was stopped.` : text;
    const metadata = isOver ? unfinished : undefined;
    const startedBy = run?.started_by ?? null;
    const messageId = agent && postReply(this.engine, { channel, agent, parentId, startedBy, text: words, metadata });
    const startedAt = this.clock.now();
    hub.publish(channelId, {
      type: "agent_complete",
      agentSlug,
      parentId,
      ...(messageId && { messageId }),
      ...this.clock.next(startedAt),
    });
  }
}
