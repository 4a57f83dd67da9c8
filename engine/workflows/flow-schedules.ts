import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { type Appointment, appointmentsIn } from "../schedules/scheduler";

/** A time at which a workflow runs by itself. */
export interface FlowSchedule extends Appointment {
  flow_id: string;
  input_message: string | null;
}

export function flowSchedulesOf({ store }: Engine): Records<FlowSchedule> {
  return recordsOf(store, "flow_schedule");
}

/** Lets active workflows run when their time comes; the others let it pass. */
export function keepFlowSchedules(engine: Engine): void {
  const schedules = flowSchedulesOf(engine);
  const runnable = ({ flow_id }: FlowSchedule) => {
    const flow = engine.flows.get(flow_id);
    return flow?.status === "active" && engine.agents.findUsable(flow.agent_id) ? flow : undefined;
  };
  engine.scheduler.keep<FlowSchedule>({
    list: appointmentsIn(schedules),
    save(schedule) {
      // An hour that passed without a run was none.
      const last_run_at = runnable(schedule) ? schedule.last_run_at : (schedules.get(schedule.id)?.last_run_at ?? null);
      schedules.put(schedule.flow_id, { ...schedule, last_run_at });
    },
    fire(schedule) {
      const flow = runnable(schedule);
      if (!flow) return Promise.resolve();
      const { id, ended } = engine.flowRuns.begin({ flow, input: schedule.input_message ?? "", isDurable: true });
      // Whoever has to answer may take days.
      return engine.flowRuns.standstill(id, ended);
    },
  });
}
