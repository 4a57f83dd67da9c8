import { setImmediate as nextTurn } from "node:timers/promises";
import { messageOf } from "../../src/shared/message-of";
import { isChannelAdmin } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import type { Message } from "../channels/messages";
import { newId } from "../core/ids";
import { notAllowed } from "../core/refusal";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";
import { endInterruptedRuns } from "../runs/interrupted-runs";
import type { Answer, Occasion } from "./agent-mind";
import { AgentSessions } from "./agent-sessions";
import { Approvals } from "./approvals";
import { agentsCalledBy } from "./called-agents";
import { channelBriefing } from "./channel-briefing";
import { ChannelStage, type Place } from "./channel-stage";
import { Floor } from "./floor";
import { HeldCalls } from "./held-calls";
import { LiveRun } from "./live-run";
import { OpenTurns } from "./open-turns";
import { Permissions } from "./permissions";
import { postReply, unfinished } from "./post-reply";
import { Questions } from "./questions";
import { TurnClock } from "./turn-clock";
import { lettersIn, mostOpenInChannels, tooManyOpen, withinReach } from "./turn-limits";

/** What a turn follows from: a message that it answers, or the run that it is part of. */
interface Beginning {
  cause?: string;
  continues?: string;
  /** Asked when the agent's turn comes. */
  isWanted?: () => boolean;
}

class Stopped extends Error {}

function inWords(occasion: Occasion): string {
  if (occasion.kind === "message") return occasion.text;
  return occasion.kind === "task" ? occasion.title : "";
}

/** Lets agents answer in channels: who starts when, one turn at a time for an agent in a channel, and how it ends. */
export class AgentTurns {
  readonly questions: Questions;
  readonly approvals: Approvals;
  readonly heldCalls: HeldCalls;
  readonly permissions: Permissions;
  readonly sessions: AgentSessions;
  readonly clock: TurnClock;
  readonly open: OpenTurns;
  private readonly floor = new Floor();
  private readonly stages = new Set<ChannelStage>();
  private readonly running = new Set<Promise<void>>();
  /** Turns that wait for their agent, or for others of the same person to begin. */
  private readonly queued = new Set<{ id: string; place: Place; isCalledOff: boolean }>();
  private readonly expiry: NodeJS.Timeout;
  /** Ends a run that waits for a person since before the engine was restarted. There may be thousands. */
  private readonly stopLeft: (runId: string) => void;

  constructor(private readonly engine: Engine) {
    this.questions = new Questions(engine);
    this.approvals = new Approvals(engine);
    this.permissions = new Permissions(engine);
    this.sessions = new AgentSessions(engine);
    this.heldCalls = new HeldCalls(engine, this.approvals, (...turn) => this.start(...turn));
    this.clock = new TurnClock(engine.store);
    this.open = new OpenTurns(engine, this.clock);
    const stop = (runId: string) => this.stopRun(runId);
    this.stopLeft = engine.chores.define("left_run", function* (runId) {
      stop(runId);
      yield;
    });
    this.expiry = setInterval(() => {
      void this.heldCalls.expire();
      this.sessions.expire();
    }, 15_000);
    this.expiry.unref();
  }

  /** Starts the agents that a new message calls. */
  hear(channel: Channel, message: Message): void {
    for (const agent of agentsCalledBy(this.engine, channel, message)) {
      const isGuest = !this.engine.channels.member(channel.id, agent.id);
      const place = {
        channel,
        agent,
        parentId: message.parent_id ?? (isGuest ? message.id : null),
        startedBy: message.author_type === "user" ? message.author_id : null,
      };
      this.startFor(place, { kind: "message", author: message.author_name, text: message.content }, message.id);
    }
  }

  /** Sends an agent to a message that nobody wrote to it. */
  call(channel: Channel, agent: Agent, message: Message, text: string, author = message.author_name): void {
    const { id, parent_id } = message;
    this.startFor(
      { channel, agent, parentId: parent_id ?? id, startedBy: null },
      { kind: "message", author, text },
      id,
    );
  }

  /** What comes from outside counts for its channel. */
  hasRoomFor(place: Place): boolean {
    const isSame = (other: Place) =>
      place.startedBy ? other.startedBy === place.startedBy : !other.startedBy && other.channel.id === place.channel.id;
    return [...this.stages, ...this.queued].filter((turn) => isSame(turn.place)).length < mostOpenInChannels;
  }

  private startFor(place: Place, occasion: Occasion, cause?: string): void {
    if (this.hasRoomFor(place)) void this.start(place, occasion, { ...(cause && { cause }) });
    else postReply(this.engine, { ...place, text: tooManyOpen, metadata: unfinished });
  }

  /** Sends an agent to work in a channel at an hour that somebody set. The run gets the given id. */
  workAlone(place: Place, author: string, text: string, runId: string): Promise<void> {
    return this.start(place, { kind: "message", author, text }, { continues: runId });
  }

  /** Sends an agent to a task of its channel, if that is still to be done when its turn comes. */
  workOnTask(place: Place, task: Extract<Occasion, { kind: "task" }>, runId: string, isWanted: () => boolean): void {
    if (this.hasRoomFor(place)) void this.start(place, task, { continues: runId, isWanted });
    else this.engine.channelTaskWork.end(runId, tooManyOpen, "failed");
  }

  /** Ends a turn whose work nobody needs any more. */
  stopRun(runId: string): void {
    const stage = [...this.stages].find(({ run }) => run.id === runId);
    if (stage) {
      this.engine.store.after(() => stage.run.stop(new Stopped()));
      return;
    }
    if (this.engine.flowRuns.stopRun(runId)) return;
    for (const turn of this.queued) if (turn.id === runId) turn.isCalledOff = true;
    // It may have waited for a person since before the engine was restarted: nobody has to answer any more.
    this.engine.store.write(() => {
      for (const { id, status } of this.approvals.ofRun(runId))
        if (status === "pending") this.approvals.decide(id, "cancelled", null);
      for (const question of this.questions.ofRun(runId)) this.questions.close(question, { kind: "skipped" }, "System");
      this.engine.runs.close(runId, "canceled", "user_cancelled");
      this.engine.channelTaskWork.end(runId, "", "stopped");
      this.sessions.endLeft(runId, "", "Stopped.");
    });
  }

  /** Ends what goes on or waits for a person in a channel that closes, or what an agent does there that has to go. */
  endWork(wanted: { channelId?: string; agentId?: string }): void {
    const isMeant = (channelId: string | null, agentId: string) =>
      channelId !== null && channelId === (wanted.channelId ?? channelId) && agentId === (wanted.agentId ?? agentId);
    for (const turn of this.queued) if (isMeant(turn.place.channel.id, turn.place.agent.id)) turn.isCalledOff = true;
    const live = [...this.stages].filter(({ place }) => isMeant(place.channel.id, place.agent.id));
    const { channelId } = wanted;
    const asked = (channelId ? this.questions.inChannel(channelId) : this.questions.list()).filter((question) =>
      isMeant(question.channelId, question.agentId),
    );
    const held = (channelId ? this.approvals.pendingIn(channelId) : this.approvals.pending()).filter(
      ({ channel_id, agent_id }) => isMeant(channel_id, agent_id),
    );
    const runIds = [
      live.map(({ run }) => run.id),
      asked.map(({ traceId }) => traceId),
      held.map((one) => one.trace_id),
    ];
    const isLive = new Set(runIds[0]);
    for (const runId of new Set(runIds.flat())) isLive.has(runId) ? this.stopRun(runId) : this.stopLeft(runId);
  }

  /** Whether an agent may be set to work in a channel: members answer everybody there, others only whom they admit. */
  answers(channel: Channel, agent: Agent, callerId: string): boolean {
    if (this.engine.channels.member(channel.id, agent.id)) return true;
    const person = this.engine.people.byId(callerId);
    return person ? this.engine.access.admits(person, agent) : !agent.restricted;
  }

  /**
   * Runs a turn in the background, once what calls for it is stored. `cause` is the message that set it off, or
   * `continues` the run that goes on with it.
   */
  private start(place: Place, occasion: Occasion, beginning: Beginning): Promise<void> {
    // Whoever called the agent hears of it also when the engine ends before its turn comes.
    const id = beginning.continues ?? newId("turn");
    this.open.begin(id, place);
    return this.engine.store.begin(() => {
      const turn = this.take(id, place, occasion, beginning).catch((error: unknown) => {
        if (!this.engine.closing.aborted) console.error(`The turn of ${place.agent.slug} failed:`, error);
      });
      this.running.add(turn);
      turn.finally(() => this.running.delete(turn));
      return turn;
    });
  }

  private async take(
    id: string,
    place: Place,
    occasion: Occasion,
    { cause, continues, isWanted }: Beginning,
  ): Promise<void> {
    const key = `${place.agent.id} ${place.channel.id}`;
    const queued = { id, place, isCalledOff: false };
    this.queued.add(queued);
    let giveBack = await this.floor.take(key, place.startedBy ?? "");
    // One message may call many.
    await this.engine.line.next(place.startedBy ?? "");
    this.queued.delete(queued);
    try {
      if (this.engine.closing.aborted) return;
      const { agent, startedBy, channel, parentId, scheduledTaskId } = place;
      // The channel may have been closed while the agent was busy.
      const isOpen = this.engine.channels.byId(channel.id)?.status === "active";
      if (queued.isCalledOff || !isOpen || isWanted?.() === false) {
        // Thousands may end together: others have their turn in between.
        await nextTurn();
        this.open.end(id);
        if (queued.isCalledOff) this.stopRun(id);
        return;
      }
      const conversation = { channelId: channel.id, parentId, conversationId: null, messageId: cause };
      const origin = { agent, startedBy, ...conversation, scheduledTaskId };
      const run = new LiveRun(this.engine, origin, inWords(occasion), continues);
      const stage = new ChannelStage(this.engine, place, run, async (wait) => {
        giveBack();
        try {
          return await wait();
        } finally {
          giveBack = await this.floor.take(key, place.startedBy ?? "");
        }
      });
      this.engine.store.write(() => {
        this.open.end(id);
        this.open.begin(run.id, place);
      });
      await this.perform(stage, occasion, cause);
    } finally {
      giveBack();
    }
  }

  private async perform(stage: ChannelStage, occasion: Occasion, cause?: string): Promise<void> {
    const { run } = stage;
    const { channel, agent, parentId } = stage.place;
    this.stages.add(stage);
    stage.begin();
    const history = () => this.history(channel, parentId, cause);
    const read = lettersIn(history());
    let failure: unknown;
    try {
      const briefing = () => channelBriefing(this.engine.store, channel);
      await this.engine.mind.answer({ agent, occasion, history, briefing }, stage);
    } catch (error) {
      if (this.engine.closing.aborted) return this.open.keepWords(run.id, stage.text);
      if (!run.signal.aborted) {
        failure = error;
        const reason = messageOf(error);
        stage.text = `${stage.text}${stage.text && "\n\n"}I could not finish this: ${reason}`;
      }
    }
    // A channel that closes ends hundreds together, and everybody online hears of each.
    await this.engine.line.next(stage.place.startedBy ?? "");
    // Until now it could be stopped.
    this.stages.delete(stage);
    if (this.engine.closing.aborted) return this.open.keepWords(run.id, stage.text);
    await this.engine.store.writeInTime(() => this.complete(stage, read, failure), this.engine.closing);
  }

  private complete(stage: ChannelStage, read: number, failure: unknown): void {
    const { run } = stage;
    const { channel, agent, parentId } = stage.place;
    const { store, hub, channels } = this.engine;
    store.write(() => {
      const pending = run.end(stage.text, read, failure);
      const isStopped = run.signal.aborted || run.isCancelled;
      this.engine.channelTaskWork.end(run.id, stage.text, isStopped ? "stopped" : failure && "failed");
      const trouble = run.signal.aborted ? "Stopped." : failure === undefined ? undefined : messageOf(failure);
      this.sessions.endLeft(run.id, stage.text, trouble);
      if (!channels.byId(channel.id)) return;
      const isUnfinished = isStopped || failure !== undefined;
      const metadata = isUnfinished ? { ...stage.metadata(), ...unfinished } : stage.metadata();
      const messageId = postReply(this.engine, { ...stage.place, text: stage.text, metadata });
      this.open.end(run.id);
      hub.publish(channel.id, {
        type: "agent_complete",
        agentSlug: agent.slug,
        parentId,
        ...(messageId && { messageId }),
        ...(run.toolCalls && { trace_id: run.id }),
        ...(pending.length && { effects: "outcome_unknown", pending_effects: pending }),
        ...stage.clock(),
      });
    });
  }

  private history(channel: Channel, parentId: string | null, cause?: string) {
    const place = parentId ? "(parent_id = :place OR id = :place)" : "channel_id = :place AND parent_id IS NULL";
    const said = this.engine.store
      .all<Message>(`SELECT * FROM messages WHERE ${place} AND id IS NOT :cause ORDER BY created_at DESC LIMIT 30`, {
        place: parentId ?? channel.id,
        cause: cause ?? null,
      })
      .reverse()
      .map((message) => ({ author: message.author_name, text: message.content }));
    return withinReach(said);
  }

  stop(channel: Channel, agentSlug: string, parentId: string | null, person: Person): void {
    const stages = [...this.stages].filter(
      ({ place }) => place.channel.id === channel.id && place.agent.slug === agentSlug && place.parentId === parentId,
    );
    for (const stage of stages) {
      if (stage.place.startedBy !== person.id && !isChannelAdmin(this.engine, person, channel))
        throw notAllowed("Only who started the agent, or a channel admin, can stop it.");
      this.engine.store.after(() => stage.run.stop(new Stopped()));
    }
  }

  answerQuestion(id: string, channel: Channel, answer: Answer, answeredBy: string): void {
    const question = this.questions.answer(id, channel.id, answer, answeredBy);
    if (!question) return;
    this.engine.store.after(() => {
      if (this.questions.waiting.settle(id, answer)) return;
      this.engine.runs.endSteps(question.traceId, answer, false);
      const agent = this.engine.agents.find(question.agentId);
      if (agent)
        this.start(
          { channel, agent, parentId: question.parentId, startedBy: question.startedBy },
          { kind: "answer", question: question.payload, answer },
          { continues: question.traceId },
        );
    });
  }

  submitForm(place: Place, occasion: Extract<Occasion, { kind: "form" }>): void {
    this.startFor(place, occasion);
  }

  /** Ends what an earlier start of the engine left open. */
  endInterrupted(): void {
    const cutOff = this.heldCalls.cutOff();
    endInterruptedRuns(
      this.engine,
      cutOff.map(({ trace_id }) => trace_id),
    );
    this.permissions.endInterrupted();
    this.sessions.endInterrupted();
    this.open.endInterrupted();
    this.engine.channelTaskWork.endInterrupted();
    // Whoever allowed them hears that nobody knows what became of them.
    const result = "the engine was stopped before its result was known.";
    for (const approval of cutOff) this.heldCalls.goOn(approval, { approved: true, isError: true, result });
  }

  async close(): Promise<void> {
    clearInterval(this.expiry);
    for (const stage of this.stages) stage.run.stop(new Stopped());
    await Promise.allSettled(this.running);
  }
}
