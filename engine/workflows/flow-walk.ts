/*
 * Drives one workflow run from its stored progress to its end. A loop picks the steps that are
 * ready, starts each as a promise kept in a map, and goes round again when one of them ends. What
 * a step leaves goes into the shared run record and is saved, and the next round judges readiness
 * from that same progress. Steps still marked as running when the walk starts were cut off earlier
 * and are taken up before any new ones. The first failure is remembered and ends the walk once the
 * other steps have settled.
 */
import { messageOf } from "../../src/shared/message-of";
import { Floor } from "../agents/floor";
import type { LiveRun } from "../agents/live-run";
import { isReading } from "../agents/tools";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { RunStep } from "../runs/run";
import { type FlowNode, nameOf } from "./flow";
import type { FlowRun } from "./flow-run";
import { type Course, courseOf, givenTo, leave, readySteps, type StepState, turnBack } from "./progress";
import type { Outcome } from "./step-kind";
import { stepKinds } from "./steps";
import { isFollowed } from "./verdict";

/** Of what a step leaves; the run's record is written anew after each of them. */
const longestOutput = 100_000;

/** Takes the steps of one run, in the order of its arrows. */
export class FlowWalk {
  private readonly course: Course;
  private readonly nodes: Map<string, FlowNode>;
  private readonly underWay = new Map<string, Promise<void>>();
  private failure?: { error: unknown };
  lastOutput = "";
  /** One question at a time: an answer names only the run. */
  private readonly floor = new Floor();
  /**
   * Never resolves; it rejects with the signal's reason, so that racing against it frees a step
   * from work that does not end.
   */
  private readonly stopped: Promise<never>;

  constructor(
    private readonly engine: Engine,
    private readonly run: FlowRun,
    private readonly live: LiveRun,
    private readonly agent: Agent,
    /** Ends with the answer to the step of this id. */
    private readonly answerTo: (stepId: string) => Promise<string>,
    private readonly save: () => void,
  ) {
    this.stopped = new Promise((_, reject) => {
      live.signal.addEventListener("abort", () => reject(live.signal.reason), { once: true });
    });
    // An abort while no step is racing against this promise would otherwise surface as an
    // unhandled rejection.
    this.stopped.catch(() => {});
    this.course = courseOf(run.body);
    this.nodes = new Map(run.body.nodes.map((node) => [node.id, node]));
  }

  async walk(): Promise<void> {
    const { course, run, underWay } = this;
    const { progress, body } = run;
    const cutOff = Object.entries(progress.steps).filter(([, { state }]) => state === "running");
    // A question that was asked keeps its turn.
    for (const isAsked of [true, false])
      for (const [id, { question }] of cutOff) if ((question !== undefined) === isAsked) this.begin(id, true);
    for (;;) {
      // Steps that take no time would keep everybody else waiting until the last of them, and so would a step of each run.
      await this.engine.line.next(run.flow_id);
      // The promises in `underWay` do not reject when a step fails, so the race below cannot
      // report it; this field does.
      if (this.failure) return this.giveUp(this.failure.error);
      this.live.signal.throwIfAborted();
      for (const id of progress.isHandedOver ? [] : readySteps(course, progress)) {
        // Checked before each step, because `begin` fills the map at once: with two steps ready,
        // the first starts and the second waits for a later round.
        if (body.execution_mode === "linear" && underWay.size) break;
        this.begin(id, false);
      }
      // One ended step is enough to go on: of three under way, the other two keep running while
      // whatever has become ready is started.
      if (underWay.size) await Promise.race(underWay.values());
      else if (progress.isHandedOver || !turnBack(course, progress, body)) return;
    }
  }

  /** What else is under way ends before the run does. */
  private async giveUp(reason: unknown): Promise<never> {
    // Rejects `stopped`, so the wait below does not depend on work outside. The caller still gets
    // the first failure, not this error.
    this.live.stop(new Error("Another step has failed."));
    await Promise.allSettled(this.underWay.values());
    throw reason;
  }

  private begin(id: string, isTakenUp: boolean): void {
    const node = this.nodes.get(id);
    if (!node) return;
    // A step taken up again keeps its id, by which `refuseTwice` finds its record and approval.
    // Saving before the work starts lets a restart see that it was begun.
    const state: StepState = this.run.progress.steps[id] ?? { state: "running", id: newId("step") };
    this.run.progress.steps[id] = state;
    this.save();
    const work = this.take(node, state, isTakenUp).catch((error: unknown) => {
      const told = this.engine.closing.aborted || this.live.signal.aborted;
      // Only the first failure counts; steps that fail because of the stop that follows do not
      // replace it. Errors after an abort pass unchanged, without the step's name.
      this.failure ??= { error: told ? error : new Error(`${nameOf(node)}: ${messageOf(error)}`) };
    });
    this.underWay.set(
      id,
      work.finally(() => this.underWay.delete(id)),
    );
  }

  private async take(node: FlowNode, state: StepState, isTakenUp: boolean): Promise<void> {
    const { engine, run, live, agent, course } = this;
    const kind = stepKinds[node.type];
    if (!kind) throw new Error(`Steps of the kind ${node.type} are not known here.`);
    await engine.agentControl.free(agent.id, live.signal);
    if (isTakenUp) this.refuseTwice(node, state);
    const last_output = givenTo(course, run.progress, node.id);
    const { isRecorded, phase = "editing" } = kind;
    const end = isRecorded ? null : live.begin({ ...recordOf(node, state), status: "running", phase });
    try {
      const work = kind.perform({
        ...{ engine, run, live, agent, node, stepId: state.id },
        values: { ...run.values, last_output, user_message: run.input },
        branches: (course.from.get(node.id) ?? []).map(({ label = "" }) => label),
        waitForAnswer: (question, post) => this.waitForAnswer(node, state, question, post),
      });
      // What is under way outside may take its time; nobody waits for it once the run is stopped.
      const result = await Promise.race([work, this.stopped]);
      // The result may have won the race although the run was stopped meanwhile; nothing of it may
      // then be written.
      live.signal.throwIfAborted();
      engine.store.write(() => {
        // A kind may hand back a function, which runs within this write, together with the saved
        // progress and the end of the step.
        const outcome = typeof result === "function" ? result() : result;
        this.leave(node, outcome);
        end?.(outcome.output, false);
      });
    } catch (error) {
      // While the engine closes, the step stays open, so that it can be taken up after a restart
      // instead of counting as failed.
      if (!engine.closing.aborted) end?.(messageOf(error), true);
      throw error;
    }
  }

  private leave(node: FlowNode, { output, values, verdict, isHandoff = false }: Outcome): void {
    const { run, course } = this;
    // An output of 120,000 characters keeps its first 100,000, for later steps and as the run's
    // last output alike.
    const kept = output.slice(0, longestOutput);
    Object.assign(run.values, { [`node_${node.id}`]: kept }, values);
    const all = course.from.get(node.id) ?? [];
    leave(course, run.progress, node.id, kept, (way) => verdict === undefined || isFollowed(way, all, verdict));
    run.progress.isHandedOver ||= isHandoff;
    this.lastOutput = kept;
    this.save();
  }

  /** A step that was cut off is done again only if that cannot do anything twice. */
  private refuseTwice(node: FlowNode, state: StepState): void {
    const { turns, runs } = this.engine;
    const steps = runs.steps(this.run.id);
    const own = steps.find(({ id }) => id === state.id);
    // With no record of the step, or with its approval still pending, there is nothing that could
    // happen twice.
    if (!own || turns.approvals.ofCall(this.run.id, state.id)?.status === "pending") return;
    const { isRecorded, mayRepeat = () => true } = stepKinds[node.type] ?? {};
    // Agents call tools of their own within a step.
    const hasActed = ({ id, step_type, step_number, tool_name = "" }: RunStep) =>
      step_number > own.step_number &&
      step_type === "tool_call" &&
      !isReading(tool_name) &&
      (turns.approvals.ofCall(this.run.id, id)?.status ?? "approved") === "approved";
    // If this step has number 4 and a tool call with number 6 does more than read, that call
    // counts as done when it was approved or has no approval, and the step is refused.
    if (!mayRepeat(node.data) || (!isRecorded && steps.some(hasActed)))
      throw new Error("The engine was stopped before its result was known. It may have taken effect already.");
  }

  private async waitForAnswer(
    node: FlowNode,
    state: StepState,
    question: string,
    post?: () => string,
  ): Promise<string> {
    // Held until the answer comes, so a second question is neither posted nor marked as asked
    // before then.
    const giveBack = await this.floor.take("", "");
    try {
      this.live.signal.throwIfAborted();
      // An answer saved before a restart is used at once. A question without one is waited for
      // again, but not posted again.
      if (state.answer !== undefined) return state.answer;
      if (state.question === undefined)
        this.engine.store.write(() => {
          const message_id = post?.();
          const is_for_agents = node.type === "claude_code";
          Object.assign(state, { question, message_id, is_for_agents, asked_at: new Date().toISOString() });
          this.save();
        });
      const step = { ...recordOf(node, state), output_text: question };
      return await this.live.waitForPerson("awaiting_input", step, () => this.answerTo(state.id));
    } finally {
      // Also after an abort; otherwise the next question would wait for its turn without end.
      giveBack();
    }
  }
}

const recordOf = (node: FlowNode, { id }: StepState) =>
  ({ id, kind: "step", step_type: node.type, tool_name: nameOf(node).slice(1, -1) }) as const;
