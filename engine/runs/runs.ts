import { seesPlace } from "../channels/channel-access";
import { messageById } from "../channels/messages";
import { isAdmin } from "../core/api";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { hasEnded, isOpenStep, type Run, type RunStep } from "./run";

type Row = { record: string };

const isUnderWay = "status IN ('running', 'waiting', 'awaiting_input')";

/** The record of every run, and who watches one live. */
export class Runs {
  private readonly listeners = new Map<string, Set<(step: RunStep | null) => void>>();

  constructor(private readonly engine: Engine) {}

  get(id: string): Run | undefined {
    const row = this.engine.store.get<Row>("SELECT record FROM runs WHERE id = ?", id);
    return row && this.read(row);
  }

  /** Whoever corrects or deletes a message takes its words back here, too. */
  private readonly read = ({ record }: Row): Run => {
    const run: Run = JSON.parse(record);
    if (run.message_id && run.channel_id)
      run.input_text = messageById(this.engine.store, run.message_id)?.content ?? "";
    return run;
  };

  /** Newest first. */
  list({
    limit = 50,
    agentId = null,
    status = null,
    flowId = null,
  }: {
    limit?: number;
    agentId?: string | null;
    status?: string | null;
    flowId?: string | null;
  }) {
    // Only what is asked for stands there, so that the index of it is used.
    const wanted = [
      agentId && "agent_id = :agentId",
      status && "status = :status",
      flowId && "record ->> 'flow_id' = :flowId",
    ].filter(Boolean);
    return this.engine.store
      .all<Row>(
        `SELECT record FROM runs WHERE ${wanted.join(" AND ") || "1"} ORDER BY created_at DESC, id DESC LIMIT :limit`,
        { limit, agentId, status, flowId },
      )
      .map(this.read);
  }

  underWay(): Run[] {
    return this.engine.store.all<Row>(`SELECT record FROM runs WHERE ${isUnderWay}`).map(this.read);
  }

  /** What every look at the boards asks for. It stands in an index: the records themselves may be long. */
  underWayOnTasks() {
    return this.engine.store.all<Pick<Run, "id" | "agent_id" | "status" | "created_at"> & { task_id: string }>(
      `SELECT id, agent_id, task_id, status, created_at FROM runs WHERE task_id IS NOT NULL AND ${isUnderWay}`,
    );
  }

  /** Newest first; those of all tasks without an id. */
  ofTask(taskId: string | null = null, limit = 100): Run[] {
    return this.engine.store
      .all<Row>(
        `SELECT record FROM runs WHERE task_id ${taskId ? "= :taskId" : "IS NOT NULL"}
         ORDER BY created_at DESC, id DESC LIMIT :limit`,
        { taskId, limit },
      )
      .map(this.read);
  }

  steps(id: string): RunStep[] {
    return this.engine.store
      .all<Row>("SELECT record FROM run_steps WHERE run_id = ? ORDER BY step_number", id)
      .map((row): RunStep => JSON.parse(row.record));
  }

  /** Stores the run as it is now; who watches it hears of a new status. */
  save(run: Run): void {
    const { store, hub, people } = this.engine;
    store.write(() => {
      const before = store.get<{ status: string }>("SELECT status FROM runs WHERE id = ?", run.id)?.status;
      store.run(
        `INSERT INTO runs VALUES (:id, :agentId, :taskId, :status, :createdAt, :record)
         ON CONFLICT DO UPDATE SET status = :status, record = :record`,
        {
          id: run.id,
          agentId: run.agent_id,
          taskId: run.task_id ?? null,
          status: run.status,
          createdAt: run.created_at,
          record: JSON.stringify(run),
        },
      );
      if (before === undefined || before === run.status) return;
      const version = Date.parse(run.last_activity_at);
      const isMeant = (userId: string) => {
        const person = people.byId(userId);
        return person !== undefined && this.mayRead(person, run);
      };
      hub.tellPeople(isMeant, { type: "work_object.invalidate", entity_type: "run", id: run.id, version });
      if (!hasEnded(run)) return;
      this.engine.agentControl.endOf(run);
      this.tell(run.id, null);
    });
  }

  /** Ends a run that nobody works on any more. */
  close(id: string, status: "completed" | "canceled", reason?: Run["end_reason"]): void {
    const run = this.get(id);
    if (!run || hasEnded(run)) return;
    const now = new Date().toISOString();
    this.engine.store.write(() => {
      this.endSteps(id, "Stopped before its result was known.", true);
      this.save({ ...run, status, completed_at: now, last_activity_at: now, ...(reason && { end_reason: reason }) });
    });
  }

  /**
   * Ends the steps that were open when the engine was stopped: the turn that would have done it is gone. Those in `but`
   * go on.
   */
  endSteps(id: string, result: unknown, isError: boolean, but: string[] = []): void {
    const run = this.get(id);
    if (!run) return;
    this.engine.store.write(() => {
      for (const step of this.steps(id))
        if (isOpenStep(step) && !but.includes(step.id))
          this.saveStep(run, {
            ...step,
            status: isError ? "failed" : "success",
            duration_ms: Math.max(0, Date.now() - Date.parse(step.at)),
            output_text: typeof result === "string" ? result : JSON.stringify(result),
          });
    });
  }

  saveStep(run: Run, step: RunStep): void {
    this.engine.store.write(() => {
      this.engine.store.run(
        "INSERT INTO run_steps VALUES (:id, :number, :record) ON CONFLICT DO UPDATE SET record = :record",
        { id: run.id, number: step.step_number, record: JSON.stringify(step) },
      );
      this.tell(run.id, step);
    });
  }

  private tell(id: string, step: RunStep | null): void {
    this.engine.store.after(() => {
      for (const listener of this.listeners.get(id) ?? []) listener(step);
    });
  }

  /** Calls for each new or changed step, and with null when the run has ended. Answers how to stop. */
  watch(id: string, listener: (step: RunStep | null) => void): () => void {
    const all = this.listeners.get(id) ?? new Set();
    this.listeners.set(id, all.add(listener));
    return () => {
      all.delete(listener);
      if (all.size === 0) this.listeners.delete(id);
    };
  }

  /** Who can read the channel in which it answers, or set it off elsewhere, and administrators. */
  mayRead(person: Person, run: Run): boolean {
    if (isAdmin(person)) return true;
    return (run.channel_id !== null || run.started_by === person.id) && seesPlace(this.engine, person, run.channel_id);
  }
}
