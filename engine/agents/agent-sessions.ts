import { elapsed } from "../core/clock";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { SessionPlan } from "./agent-mind";
import type { Place } from "./channel-stage";
import type { LiveRun } from "./live-run";

interface Session {
  id: string;
  channelId: string;
  title: string;
  description?: string;
  agent_name: string;
  status: "running" | "paused" | "completed" | "failed" | "cancelled";
  total_steps: number;
  completed_steps: number;
  created_at: string;
  steps: {
    id: string;
    title: string;
    description?: string;
    status: "pending" | "running" | "completed" | "skipped";
    output?: string;
    duration_ms?: number;
  }[];
  result?: string;
  error?: string;
}

/** Work of agents in several steps, which the members of its channel can pause and cancel. */
export class AgentSessions {
  private readonly running: Records<Session>;
  /** Sessions that a person paused, with what lets them go on. */
  private readonly paused = new Map<string, () => void>();

  constructor(private readonly engine: Engine) {
    this.running = recordsOf(engine.store, "agent_session");
  }

  /** Tells the pages of the state; whole each time, since a page opened later knows the session only from there. */
  private tell(type: "session_created" | "session_updated" | "session_complete", session: Session): void {
    const { channelId, ...shown } = session;
    this.engine.store.write(() => {
      if (session.status === "running" || session.status === "paused") this.running.put(channelId, session);
      else this.running.remove(session.id);
      this.engine.hub.publish(channelId, {
        type,
        ...(type === "session_complete" && { sessionId: session.id, result: session.result }),
        session: shown,
      });
    });
  }

  async run(place: Place, plan: SessionPlan, run: LiveRun): Promise<"completed" | "cancelled"> {
    const { signal } = run;
    const session: Session = {
      id: newId("ses"),
      channelId: place.channel.id,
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
    this.tell("session_created", session);
    run.setPlan(plan.steps.map(({ title }) => title));
    for (const [index, step] of session.steps.entries()) {
      step.status = "running";
      run.planStep(index, "running");
      this.tell("session_updated", session);
      const startedAt = elapsed();
      await run.pause(plan.steps[index]?.ms ?? 0).catch(() => undefined);
      if (this.running.get(session.id)?.status === "paused") {
        session.status = "paused";
        await this.untilResumed(session.id, signal);
      }
      if (signal.aborted || !this.running.get(session.id)) {
        step.status = "skipped";
        run.planStep(index, "skipped");
        session.status = "cancelled";
        this.tell("session_updated", session);
        return "cancelled";
      }
      session.status = "running";
      session.completed_steps++;
      run.planStep(index, "done");
      Object.assign(step, {
        status: "completed",
        output: plan.steps[index]?.output,
        duration_ms: elapsed() - startedAt,
      });
    }
    session.status = "completed";
    session.result = plan.result;
    this.tell("session_complete", session);
    return "completed";
  }

  private untilResumed(id: string, signal: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const goOn = () => {
        this.paused.delete(id);
        signal.removeEventListener("abort", goOn);
        resolve();
      };
      signal.addEventListener("abort", goOn, { once: true });
      this.paused.set(id, goOn);
    });
  }

  steer(channelId: string, id: string, action: "pause" | "resume" | "cancel"): void {
    const session = this.running.get(id);
    if (session?.channelId !== channelId) throw notFound("session");
    if (action === "cancel") {
      this.tell("session_updated", { ...session, status: "cancelled" });
      this.paused.get(id)?.();
      return;
    }
    this.tell("session_updated", { ...session, status: action === "pause" ? "paused" : "running" });
    if (action === "resume") this.paused.get(id)?.();
  }

  /** Ends what an earlier start of the engine left running. */
  endInterrupted(): void {
    for (const session of this.running.list())
      this.tell("session_updated", { ...session, status: "failed", error: "The engine was restarted." });
  }
}
