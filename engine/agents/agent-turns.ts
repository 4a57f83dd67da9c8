import { setTimeout as sleep } from "node:timers/promises";
import { isChannelAdmin } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import { type Message, messageById } from "../channels/messages";
import { mentionedNames, postMessage } from "../channels/post-message";
import { type Records, recordsOf } from "../core/records";
import { notAllowed, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { AgentMind, Answer, Occasion, ToolOutcome } from "./agent-mind";
import { AgentSessions } from "./agent-sessions";
import { type Approval, Approvals, refusedOutcome } from "./approvals";
import { ChannelStage, type Place } from "./channel-stage";
import { Floor } from "./floor";
import { Permissions } from "./permissions";
import { Questions } from "./questions";
import { runTool, tools } from "./tools";

/** A turn under way, kept so that the next start can end it for the pages when the engine was killed. */
interface OpenTurn {
  id: string;
  channelId: string;
  agentSlug: string;
  parentId: string | null;
}

class Stopped extends Error {}

/** Lets agents answer in channels: who starts when, one turn at a time for an agent in a channel, and how it ends. */
export class AgentTurns {
  readonly questions: Questions;
  readonly approvals: Approvals;
  readonly permissions: Permissions;
  readonly sessions: AgentSessions;
  private readonly open: Records<OpenTurn>;
  private readonly floor = new Floor();
  private readonly stages = new Set<ChannelStage>();
  private readonly running = new Set<Promise<void>>();
  private readonly closing = new AbortController();
  private readonly expiry: NodeJS.Timeout;

  constructor(
    private readonly engine: Engine,
    private readonly mind: AgentMind,
    private readonly speed: number,
  ) {
    this.open = recordsOf(engine.store, "agent_turn");
    this.questions = new Questions(engine);
    this.approvals = new Approvals(engine);
    this.permissions = new Permissions(engine);
    this.sessions = new AgentSessions(engine);
    this.expiry = setInterval(() => this.expireApprovals(), 15_000);
    this.expiry.unref();
  }

  /** Starts the agents that a new message calls. */
  hear(channel: Channel, message: Message): void {
    if (message.author_type === "system") return;
    const members = this.engine.channels.members(channel.id).filter((member) => member.member_type === "agent");
    const author = members.find((member) => member.member_id === message.author_id);
    // An agent's words start others only when it is there to direct them; anything else could go on for ever.
    if (message.author_type === "agent" && author?.listen_mode !== "orchestrator") return;
    const mentioned = mentionedNames(message.content);
    const called = this.engine.agents.usable().filter((agent) => {
      const member = members.find(({ member_id }) => member_id === agent.id);
      if (agent.id === message.author_id) return false;
      if (mentioned.has(agent.slug))
        return (
          member !== undefined || !agent.restricted || this.engine.people.byId(message.author_id)?.role === "admin"
        );
      if (!member || message.author_type !== "user" || agent.source === "app") return false;
      return member.listen_mode === "always" || (member.listen_mode === "orchestrator" && mentioned.size === 0);
    });
    for (const agent of called) {
      const isGuest = !members.some(({ member_id }) => member_id === agent.id);
      this.start(
        {
          channel,
          agent,
          parentId: message.parent_id ?? (isGuest ? message.id : null),
          startedBy: message.author_type === "user" ? message.author_id : null,
        },
        { kind: "message", author: message.author_name, text: message.content },
        message.id,
      );
    }
  }

  /** Runs a turn in the background. `cause` is the message that set it off. */
  private start(place: Place, occasion: Occasion, cause?: string): void {
    const turn = this.take(place, occasion, cause).catch((error: unknown) => {
      if (!this.closing.signal.aborted) console.error(`The turn of ${place.agent.slug} failed:`, error);
    });
    this.running.add(turn);
    turn.finally(() => this.running.delete(turn));
  }

  private async take(place: Place, occasion: Occasion, cause?: string): Promise<void> {
    const key = `${place.agent.id} ${place.channel.id}`;
    let giveBack = await this.floor.take(key);
    try {
      if (this.closing.signal.aborted) return;
      const stage = new ChannelStage(this.engine, place, {
        speed: this.speed,
        closing: this.closing.signal,
        stepAside: async (wait) => {
          giveBack();
          try {
            return await wait();
          } finally {
            giveBack = await this.floor.take(key);
          }
        },
      });
      await this.perform(stage, occasion, cause);
    } finally {
      giveBack();
    }
  }

  private async perform(stage: ChannelStage, occasion: Occasion, cause?: string): Promise<void> {
    const { channel, agent, parentId } = stage.place;
    this.open.put(channel.id, { id: stage.traceId, channelId: channel.id, agentSlug: agent.slug, parentId });
    this.stages.add(stage);
    stage.begin();
    let effects: object = {};
    try {
      await this.mind.answer({ agent, occasion, history: this.history(channel, parentId, cause) }, stage);
    } catch (error) {
      if (this.closing.signal.aborted) return;
      if (!stage.signal.aborted) {
        const reason = error instanceof Error ? error.message : String(error);
        stage.text = `${stage.text}${stage.text && "\n\n"}I could not finish this: ${reason}`;
      } else if (stage.runningCalls.size)
        effects = { effects: "outcome_unknown", pending_effects: [...stage.runningCalls] };
    } finally {
      this.stages.delete(stage);
    }
    this.complete(stage, effects);
  }

  private complete(stage: ChannelStage, effects: object): void {
    const { channel, agent, parentId } = stage.place;
    const { store, hub, channels } = this.engine;
    store.write(() => {
      if (!channels.byId(channel.id)) return;
      const messageId = this.postReply(stage);
      this.open.remove(stage.traceId);
      hub.publish(channel.id, {
        type: "agent_complete",
        agentSlug: agent.slug,
        parentId,
        ...(messageId && { messageId }),
        ...(stage.toolCalls && { trace_id: stage.traceId }),
        ...effects,
        ...stage.clock(),
      });
    });
  }

  private postReply(stage: ChannelStage): string | null {
    const { channel, agent, parentId } = stage.place;
    if (!stage.text.trim()) return null;
    try {
      return postMessage(this.engine, {
        channel,
        author: { id: agent.id, type: "agent", name: agent.name },
        content: stage.text,
        parentId: parentId && messageById(this.engine.store, parentId) ? parentId : null,
        metadata: stage.metadata(),
        guest: !this.engine.channels.member(channel.id, agent.id),
      }).id;
    } catch (error) {
      // The channel was archived while the agent worked.
      if (error instanceof Refusal) return null;
      throw error;
    }
  }

  private history(channel: Channel, parentId: string | null, cause?: string) {
    return this.engine.store
      .all<Message>(
        `SELECT * FROM messages WHERE channel_id = ? AND (parent_id IS ? OR id IS ?) AND id IS NOT ?
         ORDER BY created_at DESC LIMIT 30`,
        channel.id,
        parentId,
        parentId,
        cause ?? null,
      )
      .reverse()
      .map((message) => ({ author: message.author_name, text: message.content }));
  }

  /** The same for a call that runs within a turn and for one that a person allowed: it takes its time. */
  async runTool(toolName: string, args: Record<string, unknown>): Promise<ToolOutcome> {
    const time = (tools[toolName]?.takes ?? 0) / this.speed;
    if (time >= 1) await sleep(time, undefined, { signal: this.closing.signal });
    return { approved: true, ...runTool(toolName, args) };
  }

  stop(channel: Channel, agentSlug: string, parentId: string | null, person: Person): void {
    const stages = [...this.stages].filter(
      ({ place }) => place.channel.id === channel.id && place.agent.slug === agentSlug && place.parentId === parentId,
    );
    for (const stage of stages) {
      if (stage.place.startedBy !== person.id && !isChannelAdmin(this.engine, person, channel))
        throw notAllowed("Only who started the agent, or a channel admin, can stop it.");
      this.engine.store.after(() => stage.stop(new Stopped()));
    }
  }

  answerQuestion(id: string, channel: Channel, answer: Answer, person: Person): void {
    const question = this.questions.answer(id, channel.id, answer, person.name);
    if (!question) return;
    this.engine.store.after(() => {
      if (this.questions.waiting.settle(id, answer)) return;
      const agent = this.engine.agents.find(question.agentId);
      if (agent)
        this.start(
          { channel, agent, parentId: question.parentId, startedBy: question.startedBy },
          { kind: "answer", question: question.payload, answer },
        );
    });
  }

  /** Carries out a person's decision about a tool call and lets the agent go on. */
  async decide(
    id: string,
    status: "approved" | "rejected",
    by: string,
    scope?: string,
  ): Promise<[Approval, ToolOutcome]> {
    const approval = this.approvals.decide(id, status, by, scope);
    const outcome =
      status === "approved" ? await this.runTool(approval.tool_name, approval.tool_args) : refusedOutcome(approval);
    this.goOn(approval, outcome);
    return [approval, outcome];
  }

  private goOn(approval: Approval, outcome: ToolOutcome): void {
    if (this.approvals.waiting.settle(approval.id, outcome)) return;
    const channel = this.engine.channels.byId(approval.channel_id);
    const agent = this.engine.agents.find(approval.agent_id);
    if (channel && agent)
      this.start(
        { channel, agent, parentId: approval.parent_id, startedBy: null },
        { kind: "decision", toolName: approval.tool_name, outcome },
      );
  }

  private expireApprovals(): void {
    const now = new Date().toISOString();
    for (const { id, status, expires_at } of this.approvals.list()) {
      if (status !== "pending" || expires_at > now) continue;
      const approval = this.approvals.decide(id, "expired", null);
      this.approvals.waiting.settle(id, refusedOutcome(approval));
    }
  }

  submitForm(place: Place, occasion: Extract<Occasion, { kind: "form" }>): void {
    this.engine.store.after(() => this.start(place, occasion));
  }

  /** Tells the pages that turns of an earlier start are over; without it their agents would seem to work on. */
  endInterrupted(): void {
    this.permissions.endInterrupted();
    this.sessions.endInterrupted();
    for (const { id, channelId, agentSlug, parentId } of this.open.list())
      this.engine.store.write(() => {
        this.open.remove(id);
        const now = Date.now();
        this.engine.hub.publish(channelId, {
          type: "agent_complete",
          agentSlug,
          parentId,
          ts: now,
          seq: 0,
          startedAt: now,
        });
      });
  }

  async close(): Promise<void> {
    clearInterval(this.expiry);
    this.closing.abort(new Stopped());
    for (const stage of this.stages) stage.stop(new Stopped());
    await Promise.allSettled(this.running);
  }
}
