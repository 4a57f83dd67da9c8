import { type Records, recordsOf } from "../core/records";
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

export const flowRunsOf = (store: Store): Records<FlowRun> => recordsOf(store, "flow_run");
