import { recordsOf } from "../core/records";
import type { Store } from "../core/store";
import type { FlowBody } from "./flow";
import type { Progress } from "./progress";

/** A workflow under way, in the version with which it began. */
export interface FlowRun {
  /** Also that of its record among all runs. */
  id: string;
  flow_id: string;
  agent_id: string;
  body: FlowBody;
  input: string;
  started_by: string | null;
  /** The message that set it off. */
  source: { channel_id: string; message_id: string } | null;
  /** Goes on after a restart; nobody waits for its result. */
  is_durable: boolean;
  progress: Progress;
  /** What steps have left, by the names under which later ones find it. */
  values: { [name: string]: string };
}

type Kept = Omit<FlowRun, "body">;

/** Runs under way as they are kept. What each of them follows is written once, its progress with every step. */
export class KeptRuns {
  private readonly runs;
  private readonly bodies;

  constructor(private readonly store: Store) {
    this.runs = recordsOf<Kept>(store, "flow_run");
    this.bodies = recordsOf<{ id: string; body: FlowBody }>(store, "flow_run_body");
  }

  add(run: FlowRun): void {
    this.store.write(() => {
      this.bodies.put(run.flow_id, { id: run.id, body: run.body });
      this.save(run);
    });
  }

  save({ body: _, ...run }: FlowRun): void {
    this.runs.put(run.flow_id, run);
  }

  list(): FlowRun[] {
    return this.runs.list().flatMap((run) => {
      const kept = this.bodies.get(run.id);
      return kept ? { ...run, body: kept.body } : [];
    });
  }

  remove(id: string): void {
    this.runs.remove(id);
    this.bodies.remove(id);
  }
}
