import { messageOf } from "../../src/shared/message-of";
import { LiveRun } from "../agents/live-run";
import { Waiting } from "../agents/waiting";
import { whyClosed } from "../channels/channel-access";
import { asAutomation, type ChannelEvent } from "../channels/channel-events";
import { everybody, type Message, mentionedIn, messageById, metadataOf } from "../channels/messages";
import { postMessage } from "../channels/post-message";
import { newId } from "../core/ids";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Run } from "../runs/run";
import type { Flow } from "./flow";
import { type FlowRun, KeptRuns } from "./flow-run";
import { FlowWalk } from "./flow-walk";
import { beginning, courseOf, type StepState } from "./progress";
import { asking } from "./step-kind";

export interface Start {
  flow: Flow;
  /** What its steps know as `{{user_message}}`. */
  input: string;
  startedBy?: string | null;
  source?: FlowRun["source"];
  isDurable: boolean;
  runId?: string;
}

export interface FlowQuestion {
  id: string;
  run_id: string;
  agent_id: string;
  flow_id: string;
  question: string;
  asked_at: string;
}

/** Of one workflow. Those that nobody answers would gather for years. */
const mostQuestions = 100;
/** Of one workflow: runs that wait for a person, for leave too. */
const mostWaiting = 1000;

/** Lets workflows run. Each step is written down as it ends, so that a run goes on after a restart. */
export class FlowRuns {
  private readonly records: KeptRuns;
  private readonly underWay = new Map<string, { run: FlowRun; live: LiveRun }>();
  private readonly running = new Set<Promise<unknown>>();
  private readonly answers = new Waiting<string>();
  /** The runs that wait for an answer, by their workflows, the longest wait first. */
  private readonly asking = new Map<string, Set<LiveRun>>();
  private readonly waiting = new Map<string, Set<LiveRun>>();

  constructor(private readonly engine: Engine) {
    this.records = new KeptRuns(engine.store);
  }

  /** Runs that go on after a restart. */
  lasting(): string[] {
    return this.records.lasting();
  }

  isLasting(id: string): boolean {
    return this.records.isLasting(id);
  }

  /** Begins a run; `ended` gives its record and what its last step left. */
  begin({ flow, input, startedBy = null, source = null, isDurable, runId }: Start) {
    if (flow.status !== "active") throw new Refusal(409, "This workflow is not active. Activate it first.");
    const agent = this.engine.agents.findUsable(flow.agent_id);
    if (!agent) throw new Refusal(409, "The workflow's agent is switched off or gone.");
    const { nodes, edges, entry_node_id, execution_mode, max_iterations } = flow;
    const body = { nodes, edges, entry_node_id, execution_mode, max_iterations };
    const run: FlowRun = {
      ...{ id: runId ?? newId("trc"), flow_id: flow.id, agent_id: flow.agent_id, body, input, started_by: startedBy },
      ...{ source, is_durable: isDurable, progress: beginning(courseOf(body), input), values: {} },
    };
    this.records.add(run);
    const ended = this.engine.store.begin(() => this.go(run, agent));
    return { id: run.id, ended };
  }

  /** Goes on with what an earlier start of the engine has left. */
  resume(): void {
    const { agents, flows, runs, turns, store } = this.engine;
    for (const run of this.records.list()) {
      const agent = agents.find(run.agent_id);
      if (!run.is_durable || !agent) {
        this.records.remove(run.id);
        runs.close(run.id, "canceled", "interrupted");
        continue;
      }
      const kept = Object.values(run.progress.steps).map(({ id }) => id);
      store.write(() => {
        for (const { id, status, tool_call_id } of turns.approvals.ofRun(run.id)) {
          if (status !== "pending") continue;
          if (kept.includes(tool_call_id)) kept.push(id);
          // An agent that begins its turn anew asks anew.
          else turns.approvals.decide(id, "cancelled", null);
        }
        runs.endSteps(run.id, "The engine was stopped.", true, kept);
      });
      void this.go(run, agent);
      // The engine was stopped before all runs of a deleted workflow had ended.
      if (!flows.get(run.flow_id)) this.underWay.get(run.id)?.live.stop(new Withdrawn(deleted));
    }
  }

  /** What the run's record tells of its beginning. Pages open the thread of the message that set it off. */
  private inputTextOf({ id, input, source }: FlowRun): string {
    const { runs, channels, store } = this.engine;
    const known = runs.get(id);
    if (known) return known.input_text;
    const channel = source && channels.byId(source.channel_id);
    const message = source && messageById(store, source.message_id);
    return channel && message ? `${input}\n\n[source:#${channel.slug}/${message.parent_id ?? message.id}]` : input;
  }

  private go(run: FlowRun, agent: Agent): Promise<Ended> {
    const place = { channelId: null, parentId: null, conversationId: null };
    const asksIn = run.source?.channel_id;
    const origin = { agent, startedBy: run.started_by, flowId: run.flow_id, asksIn, ...place };
    const work = asAutomation(run.id, async () => {
      const live = new LiveRun(this.engine, origin, this.inputTextOf(run), run.id);
      this.underWay.set(run.id, { run, live });
      live.onStandstill = (stands) => this.standStill(run.flow_id, live, stands);
      return this.walk(run, agent, live);
    }).catch((error: unknown): Ended => {
      if (!this.engine.closing.aborted) console.error(`The run ${run.id} of a workflow failed:`, error);
      return { status: "failed", error: messageOf(error), output: "" };
    });
    this.running.add(work);
    return work.finally(() => this.running.delete(work));
  }

  private async walk(run: FlowRun, agent: Agent, live: LiveRun): Promise<Ended> {
    const { engine, records } = this;
    const wait = (id: string) => this.waitForAnswer(run.flow_id, live, id);
    const walk = new FlowWalk(engine, run, live, agent, wait, () => records.save(run));
    let ending: Partial<Run> = {};
    try {
      await walk.walk();
      if (run.progress.isHandedOver) ending = { status: "handoff" };
    } catch (error) {
      const { reason } = live.signal;
      ending =
        reason instanceof Withdrawn
          ? { status: "canceled", error: reason.message }
          : { status: "failed", end_reason: undefined, error: messageOf(error) };
    }
    this.underWay.delete(run.id);
    this.standStill(run.flow_id, live, false);
    // Those of a deleted workflow end together, and they may be thousands.
    await engine.line.next(run.flow_id);
    if (!engine.closing.aborted)
      await engine.store.writeInTime(() => {
        records.remove(run.id);
        for (const step of waitingSteps(run)) this.closeQuestion(step, agent, ending.error);
        // A step that is not taken up again after a restart was never begun anew.
        if (ending.status === "failed") engine.runs.endSteps(run.id, ending.error, true);
        live.end(walk.lastOutput, run.input.length, undefined, ending);
        const record = engine.runs.get(run.id);
        if (record) engine.hooks.hearEnd(record);
      }, engine.closing);
    return { status: ending.status ?? "completed", error: ending.error, output: walk.lastOutput };
  }

  /** When too many wait, the one that has waited longest gives up. */
  private standStill(flowId: string, live: LiveRun, stands: boolean): void {
    const waiting = this.waiting.get(flowId) ?? new Set();
    this.waiting.set(flowId, waiting);
    waiting.delete(live);
    if (stands) waiting.add(live);
    const [oldest] = waiting;
    if (!oldest || waiting.size <= mostWaiting) return;
    waiting.delete(oldest);
    oldest.stop(new Withdrawn(`${mostWaiting} newer runs of its workflow wait.`));
  }

  /** The same for questions. */
  private async waitForAnswer(flowId: string, live: LiveRun, id: string): Promise<string> {
    const asking = this.asking.get(flowId) ?? new Set();
    this.asking.set(flowId, asking.add(live));
    const [oldest] = asking;
    if (oldest && asking.size > mostQuestions) {
      asking.delete(oldest);
      oldest.stop(new Withdrawn(`Its workflow has asked ${mostQuestions} newer questions.`));
    }
    try {
      return await this.answers.wait(id, live.signal);
    } finally {
      asking.delete(live);
    }
  }

  /** Whoever answers later would think that something comes of it. */
  private closeQuestion({ message_id: parentId }: StepState, { id, name }: Agent, reason = ""): void {
    const question = parentId && messageById(this.engine.store, parentId);
    const channel = question && this.engine.channels.byId(question.channel_id);
    if (!channel || whyClosed(this.engine, channel)) return;
    const content = `This needs no answer any more. ${reason}`.trim();
    postMessage(this.engine, { channel, author: { id, type: "system", name }, content, parentId });
  }

  /** Nobody waits for its result any more: it goes on by itself, also after a restart. */
  letGo(id: string): void {
    const { run } = this.underWay.get(id) ?? {};
    if (run) this.records.save(Object.assign(run, { is_durable: true }));
  }

  /** Ends once a run has ended, or stands still until a person does something. */
  standstill(id: string, ended: Promise<unknown>): Promise<void> {
    return new Promise((resolve) => {
      const stop = this.engine.runs.watch(id, (step) => step?.status === "awaiting_input" && resolve());
      void ended.finally(stop).then(() => resolve());
    });
  }

  /** Questions of workflows that nobody has answered. */
  questions(): FlowQuestion[] {
    return [...this.underWay.values()].flatMap(({ run }) =>
      waitingSteps(run).map(({ id, question = "", asked_at = "" }) => ({
        ...{ id, question, asked_at, run_id: run.id, agent_id: run.agent_id, flow_id: run.flow_id },
      })),
    );
  }

  answer(runId: string, value: string): void {
    const { run } = this.underWay.get(runId) ?? {};
    const step = run && waitingSteps(run)[0];
    if (!run || !step) throw new Refusal(409, "This was answered already.");
    this.take(run, step, value);
  }

  /**
   * Takes a reply to a question that a workflow asked in a channel. False when it is none. Whatever else is said in the
   * thread of a question, such as a second yes, belongs to it and is no news for other workflows either.
   */
  hearReply({ messageId, parentId, text, by }: ChannelEvent): boolean {
    if (!messageId || !parentId || by === "system") return false;
    const reply = messageById(this.engine.store, messageId);
    for (const { run } of this.underWay.values())
      for (const step of waitingSteps(run))
        if (step.message_id === parentId && reply && this.isAnswer(reply, step)) {
          this.take(run, step, text);
          return true;
        }
    const root = messageById(this.engine.store, parentId);
    return root !== undefined && metadataOf(root)?.is_question === asking.is_question;
  }

  /** An agent that failed at its task has not answered, and neither has a person who sends it to work once more. */
  private isAnswer(reply: Message, { is_for_agents = false }: StepState): boolean {
    if (reply.author_type === "agent") return is_for_agents && !metadataOf(reply)?.is_unfinished;
    const { agents, channels } = this.engine;
    const isAgent = (id: string) =>
      id === everybody.id ? channels.members(reply.channel_id, "agent").length > 0 : agents.find(id);
    return !is_for_agents || !mentionedIn(reply).some(({ id }) => isAgent(id));
  }

  private take(run: FlowRun, step: StepState, value: string): void {
    const { progress } = run;
    const steps = Object.entries(progress.steps).map(([id, one]) => [
      id,
      one === step ? { ...one, answer: value } : one,
    ]);
    this.engine.store.write(() => {
      this.records.save({ ...run, progress: { ...progress, steps: Object.fromEntries(steps) } });
      this.engine.store.after(() => {
        step.answer = value;
        this.answers.settle(step.id, value);
      });
    });
  }

  /** Ends the runs of a workflow that is deleted. */
  stop(flowId: string): void {
    for (const { run, live } of this.underWay.values()) if (run.flow_id === flowId) live.stop(new Withdrawn(deleted));
  }

  /** Ends a run whose agent, or the channel in which it asks, is gone. Answers false for one that is not under way. */
  stopRun(id: string): boolean {
    const { live } = this.underWay.get(id) ?? {};
    if (live) this.engine.store.after(() => live.stop(new Withdrawn("Its agent or channel is gone.")));
    return live !== undefined;
  }

  async close(): Promise<void> {
    for (const { live } of this.underWay.values()) live.stop(new Error("the engine ends"));
    await Promise.allSettled(this.running);
  }
}

interface Ended {
  status: Run["status"];
  error?: string;
  output: string;
}

/** Nobody wants its work any more. */
class Withdrawn extends Error {}
const deleted = "The workflow was deleted.";

const waitingSteps = ({ progress }: FlowRun): StepState[] =>
  Object.values(progress.steps).filter(
    ({ state, question, answer }) => state === "running" && question !== undefined && answer === undefined,
  );
