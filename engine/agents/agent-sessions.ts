import { messageOf } from "../../src/shared/message-of";
import { orAborted } from "../../src/shared/or-aborted";
import { elapsed } from "../core/clock";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { hasEnded } from "../runs/run";
import { type SessionPlan, takeStep } from "./agent-mind";
import type { Place } from "./channel-stage";
import type { LiveRun } from "./live-run";

type StepStatus = "pending" | "running" | "waiting_input" | "completed" | "failed" | "skipped";

export interface Session {
  id: string;
  channelId: string;
  /** The run that takes the steps. */
  runId?: string;
  title: string;
  description?: string;
  agent_name: string;
  status: "running" | "waiting_input" | "paused" | "completed" | "failed" | "cancelled";
  total_steps: number;
  completed_steps: number;
  created_at: string;
  steps: {
    id: string;
    title: string;
    description?: string;
    status: StepStatus;
    output?: string;
    error?: string;
    duration_ms?: number;
  }[];
  result?: string;
  error?: string;
}

/** A session under way, and how a person's word reaches it. */
interface LiveSession {
  session: Session;
  cancel: () => void;
  resume: () => void;
}

const isOver = ({ status }: Session) => status === "completed" || status === "cancelled";
/** How long a failed one is shown. */
const shownFor = 24 * 60 * 60_000;

/** Work of agents in several steps, which the members of its channel can pause and cancel. */
export class AgentSessions {
  /** Those that are under way or have failed. */
  private readonly kept: Records<Session>;
  private readonly live = new Map<string, LiveSession>();

  constructor(private readonly engine: Engine) {
    this.kept = recordsOf(engine.store, "agent_session");
  }

  /** Tells the pages of the state; whole each time, since a page opened later knows the session only from there. */
  private tell(type: "session_created" | "session_updated" | "session_complete", session: Session): void {
    this.engine.store.write(() => {
      if (isOver(session)) this.kept.remove(session.id);
      else this.kept.put(session.channelId, session);
      this.engine.hub.publish(session.channelId, {
        type,
        ...(type === "session_complete" && { sessionId: session.id, result: session.result }),
        session: shown(session),
      });
    });
  }

  async run(place: Place, plan: SessionPlan, run: LiveRun): Promise<"completed" | "cancelled"> {
    const session: Session = {
      id: newId("ses"),
      channelId: place.channel.id,
      runId: run.id,
      title: plan.title,
      description: plan.description,
      agent_name: place.agent.name,
      status: "running",
      total_steps: plan.steps.length,
      completed_steps: 0,
      created_at: new Date().toISOString(),
      steps: plan.steps.map(({ title, description }, index) => ({
        id: `step_${index + 1}`,
        title,
        description,
        status: "pending",
      })),
    };
    // Whoever begins anew has put up with the failure.
    this.forget(
      this.failed("scope = ?", session.channelId).filter(({ agent_name }) => agent_name === session.agent_name),
    );
    const live: LiveSession = { session, cancel: () => {}, resume: () => {} };
    this.live.set(session.id, live);
    run.onStandstill = (stands) => this.standStill(session, stands);
    run.sessionId = session.id;
    this.tell("session_created", session);
    run.setPlan(plan.steps.map(({ title }) => title));
    try {
      const end = await this.takeSteps(live, plan, run);
      run.isCancelled = end === "cancelled";
      return end;
    } finally {
      run.onStandstill = undefined;
      run.sessionId = undefined;
      this.live.delete(session.id);
    }
  }

  private async takeSteps(live: LiveSession, plan: SessionPlan, run: LiveRun): Promise<"completed" | "cancelled"> {
    const { session } = live;
    for (const [index, step] of plan.steps.entries()) {
      const stopping = new AbortController();
      // What a step has begun may not go on behind people's backs: the run ends with it.
      live.cancel = () => (step.work ? run.stop(new Error("cancelled")) : stopping.abort());
      this.change(session, index, { status: "running", output: step.progress });
      run.planStep(index, "running");
      const startedAt = elapsed();
      const took = () => ({ duration_ms: elapsed() - startedAt });
      try {
        const output = await orAborted(stopping.signal, takeStep(run, step));
        Object.assign(session.steps[index] ?? {}, { status: "completed", output, ...took() });
        session.completed_steps++;
        run.planStep(index, "done");
      } catch (error) {
        run.planStep(index, "skipped");
        if (!isOver(session) && !run.signal.aborted) {
          Object.assign(session, { status: "failed", error: messageOf(error) });
          this.change(session, index, { status: "failed", error: messageOf(error), output: undefined, ...took() });
          throw error;
        }
      }
      await this.whilePaused(live, run.signal);
      // The next start of the engine tells of it.
      if (this.engine.closing.aborted) throw run.signal.reason;
      if (run.signal.aborted && !isOver(session))
        this.tell("session_updated", Object.assign(session, { status: "cancelled" }));
      if (isOver(session)) return "cancelled";
    }
    const result = typeof plan.result === "string" ? plan.result : plan.result();
    this.tell("session_complete", Object.assign(session, { status: "completed", result }));
    return "completed";
  }

  private change(session: Session, index: number, step: Partial<Session["steps"][number]>): void {
    Object.assign(session.steps[index] ?? {}, step);
    this.tell("session_updated", session);
  }

  private async whilePaused(live: LiveSession, signal: AbortSignal): Promise<void> {
    if (live.session.status !== "paused" || signal.aborted) return;
    this.tell("session_updated", live.session);
    const resumed = new Promise<void>((resolve) => {
      live.resume = resolve;
      live.cancel = resolve;
    });
    await orAborted(signal, resumed).catch(() => undefined);
    // Paused once more before it went on.
    await this.whilePaused(live, signal);
  }

  /** The step under way waits for a person, or goes on. */
  private standStill(session: Session, stands: boolean): void {
    const [from, to] = stands ? (["running", "waiting_input"] as const) : (["waiting_input", "running"] as const);
    const step = session.steps.find(({ status }) => status === from);
    if (step) step.status = to;
    if (session.status === from) session.status = to;
    if (step && !isOver(session)) this.tell("session_updated", session);
  }

  /** Each word is answered: the pages change nothing by themselves. */
  steer(channelId: string, id: string, action: "pause" | "resume" | "cancel"): void {
    const live = this.live.get(id);
    if (live?.session.channelId !== channelId) {
      const left = this.kept.get(id, channelId);
      if (!left) this.engine.hub.publish(channelId, { type: "session_deleted", sessionId: id });
      else if (action !== "cancel" || left.status === "failed") this.tell("session_updated", left);
      else {
        this.tell("session_updated", { ...left, status: "cancelled" });
        this.engine.turns.stopRun(left.runId ?? "");
      }
      return;
    }
    const { session } = live;
    const stands = session.steps.some(({ status }) => status === "waiting_input");
    if (action === "cancel") session.status = "cancelled";
    else if (action === "pause") session.status = "paused";
    else if (session.status === "paused") session.status = stands ? "waiting_input" : "running";
    this.tell("session_updated", session);
    this.engine.store.after(() => (action === "cancel" ? live.cancel() : action === "resume" && live.resume()));
  }

  /** One that failed earlier. */
  keepFailed(session: Session): void {
    this.kept.put(session.channelId, session);
  }

  /** What somebody who comes into the channel has to know of. */
  inChannel(channelId: string): object[] {
    return this.kept.list(channelId).map(shown);
  }

  private failed(condition: string, value: string): Session[] {
    return this.kept.find("failed_sessions", `data ->> 'status' = 'failed' AND ${condition}`, value);
  }

  private forget(sessions: Session[]): void {
    for (const session of sessions)
      this.engine.store.write(() => {
        this.kept.remove(session.id);
        if (this.engine.channels.byId(session.channelId))
          this.engine.hub.publish(session.channelId, { type: "session_deleted", sessionId: session.id });
      });
  }

  /** Takes away what failed long ago. */
  expire(now = Date.now()): void {
    this.forget(this.failed("data ->> 'created_at' < ?", new Date(now - shownFor).toISOString()));
  }

  /** Ends what an earlier start of the engine left running, unless it waits for a person and goes on then. */
  endInterrupted(): void {
    for (const session of this.kept.list()) {
      if (session.status === "failed") continue;
      const run = this.engine.runs.get(session.runId ?? "");
      if (!this.engine.channels.byId(session.channelId)) this.kept.remove(session.id);
      else if (run && !hasEnded(run)) this.tell("session_updated", { ...session, status: "waiting_input" });
      else this.tell("session_updated", failedWith(session, "The engine was restarted."));
    }
  }

  /** Ends the session of a run that waited for a person over a restart. What came of it is in the run's last words. */
  endLeft(runId: string, words: string, trouble?: string): void {
    const session = this.kept
      .find("sessions_of_run", "data ->> 'runId' = ?", runId)
      .find(({ status }) => status === "waiting_input");
    if (!session || this.live.has(session.id)) return;
    if (trouble) {
      this.tell("session_updated", failedWith(session, trouble));
      return;
    }
    const steps = session.steps.map((step): Session["steps"][number] => {
      if (isUnderWay(step)) return { ...step, status: "completed", output: words };
      return step.status === "pending" ? { ...step, status: "skipped" } : step;
    });
    const completed_steps = steps.filter(({ status }) => status === "completed").length;
    this.tell("session_complete", { ...session, steps, completed_steps, status: "completed", result: words });
  }
}

const isUnderWay = ({ status }: Session["steps"][number]) => status === "running" || status === "waiting_input";

const failedWith = (session: Session, error: string): Session => ({
  ...session,
  ...{ status: "failed", error },
  steps: session.steps.map((step) => (isUnderWay(step) ? { ...step, status: "failed", output: undefined } : step)),
});

/** Whoever opens the channel gets all of them. */
const longestShown = 2000;
const beginning = (text = "") => (text.length > longestShown ? `${text.slice(0, longestShown)}…` : text || undefined);

const shown = ({ channelId: _, runId: __, description, steps, ...session }: Session): object => ({
  ...session,
  description: beginning(description),
  steps: steps.map((step) => ({
    ...step,
    description: beginning(step.description),
    output: beginning(step.output),
  })),
});
