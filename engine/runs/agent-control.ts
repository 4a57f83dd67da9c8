import { recordsOf } from "../core/records";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { Appointment } from "../schedules/scheduler";
import { hasEnded, type Run } from "./run";

interface Hold {
  /** The agent's id. */
  id: string;
  status: "agent_active" | "human_control" | "handback_pending";
  /** The person who has taken over. */
  holder: string | null;
  /** The run on which control was taken. */
  run_id: string | null;
  epoch: number;
}

/** When control ends by itself. */
interface Absence extends Appointment {
  hold: Hold;
}

/** The run's page asks for its state while it is looked at, up to half an hour by itself. */
const longestAbsence = 2 * 60 * 60_000;

/** Who steers each agent: itself, or a person who has taken over and for whom all of its runs stand still. */
export class AgentControl {
  private readonly holds;
  /** What waits until control is handed back, by agent. */
  private readonly waiting = new Map<string, Set<() => void>>();
  /** When the person who has control last looked at it, by agent. */
  private readonly looked = new Map<string, number>();
  private startedAt: number;

  constructor(private readonly engine: Engine) {
    this.holds = recordsOf<Hold>(engine.store, "agent_control");
    this.startedAt = engine.scheduler.now();
    engine.scheduler.onTimeSet((ms) => {
      this.startedAt += ms;
      for (const [agentId, at] of this.looked) this.looked.set(agentId, at + ms);
    });
    // One person who forgets it would otherwise keep the agent from everybody's work for days.
    engine.scheduler.keep<Absence>({
      list: () => this.held().map((hold) => this.endOfPatience(hold)),
      save: () => {},
      fire: async ({ hold }) => this.handBack(hold),
    });
  }

  private held(): Hold[] {
    return this.holds.list().filter(({ holder }) => holder !== null);
  }

  private endOfPatience(hold: Hold): Absence {
    const at = new Date((this.looked.get(hold.id) ?? this.startedAt) + longestAbsence).toISOString();
    const once = { schedule_kind: "once", schedule_value: at, timezone: "UTC" } as const;
    return { id: hold.id, hold, ...once, enabled: true, next_run_at: at, last_run_at: null };
  }

  private of(agentId: string): Hold {
    return this.holds.get(agentId) ?? { id: agentId, status: "agent_active", holder: null, run_id: null, epoch: 0 };
  }

  isHeld(agentId: string): boolean {
    return this.of(agentId).status === "human_control";
  }

  /** After a hand-back, the agent's next action that changes something needs a person's word. */
  needsWord(agentId: string): boolean {
    return this.of(agentId).status === "handback_pending";
  }

  /** Who set a run off and administrators may steer it. */
  maySteer(person: Person, run: Run): boolean {
    return run.started_by === person.id || person.role === "admin";
  }

  /** As the pages read it. */
  shown(person: Person, run: Run) {
    const { status, holder, run_id, epoch } = this.of(run.agent_id);
    if (holder === person.id) this.looked.set(run.agent_id, this.engine.scheduler.now());
    return {
      ...{ run_id: run.id, supported: true, status, epoch },
      control_owner: holder ? `human:${holder}` : "agent",
      held_by_caller: holder === person.id,
      reapproval_pending: status === "handback_pending",
      taken_on_this_run: status === "agent_active" || run_id === run.id,
      can_control: this.maySteer(person, run),
    };
  }

  take(person: Person, run: Run): void {
    if (hasEnded(run)) throw new Refusal(409, "This run has ended.", { code: "run_not_active" });
    const hold = this.of(run.agent_id);
    if (hold.holder === person.id) return;
    if (hold.holder) throw this.conflict(person, run);
    this.looked.set(hold.id, this.engine.scheduler.now());
    this.change({ ...hold, status: "human_control", holder: person.id, run_id: run.id });
  }

  release(person: Person, run: Run, epoch: number): void {
    const hold = this.of(run.agent_id);
    if (hasEnded(run)) throw new Refusal(409, "This run has ended.", { code: "run_not_active" });
    if (hold.epoch !== epoch) throw new Refusal(400, "Control has changed since.", { code: "invalid_epoch" });
    if (!hold.holder || (hold.holder !== person.id && person.role !== "admin")) throw this.conflict(person, run);
    this.handBack(hold);
  }

  private handBack(hold: Hold): void {
    this.change({ ...hold, status: "handback_pending", holder: null });
  }

  /** Hands back what a person holds on runs that they may not read any more, since they can't do it themselves. */
  releaseHidden(person: Person): void {
    for (const hold of this.held()) {
      const run = this.engine.runs.get(hold.run_id ?? "");
      if (hold.holder === person.id && run && !this.engine.runs.mayRead(person, run)) this.handBack(hold);
    }
  }

  private conflict(person: Person, run: Run): Refusal {
    return new Refusal(409, "Somebody else has control.", {
      code: "control_conflict",
      control: this.shown(person, run),
    });
  }

  /** The agent's next action was allowed. */
  giveWord(agentId: string): void {
    if (this.needsWord(agentId)) this.change({ ...this.of(agentId), status: "agent_active", run_id: null });
  }

  /** Nobody could hand back control of a run that is over. */
  endOf(run: Run): void {
    const hold = this.of(run.agent_id);
    if (hold.run_id === run.id) this.change({ ...hold, status: "agent_active", holder: null, run_id: null });
  }

  private change(hold: Hold): void {
    this.engine.store.write(() => {
      this.holds.put("", { ...hold, epoch: hold.epoch + 1 });
      if (hold.holder) return;
      this.engine.store.after(() => {
        for (const goOn of this.waiting.get(hold.id) ?? []) goOn();
      });
    });
  }

  /** Ends once no person has control of the agent. Rejects when the signal is raised first. */
  async free(agentId: string, signal: AbortSignal): Promise<void> {
    while (this.isHeld(agentId)) {
      signal.throwIfAborted();
      const all = this.waiting.get(agentId) ?? new Set();
      this.waiting.set(agentId, all);
      await new Promise<void>((resolve) => {
        const goOn = () => {
          all.delete(goOn);
          signal.removeEventListener("abort", goOn);
          resolve();
        };
        all.add(goOn);
        signal.addEventListener("abort", goOn, { once: true });
      });
      // All that waited goes on in one moment.
      await this.engine.line.next(agentId);
    }
    signal.throwIfAborted();
  }
}
