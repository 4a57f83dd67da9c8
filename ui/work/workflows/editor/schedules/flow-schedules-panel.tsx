/*
 * Lists the schedules of one flow and lets the user add, pause, enable and delete them. These
 * changes all go through one write function, which loads the list again once the engine has taken
 * them, so the rows show what the engine has and not a guess. The loaded list also gives the count
 * that the parent is told. The form's texts are kept under the flow's id, while the chosen kind is
 * plain state of the panel.
 */
import {
  Button,
  Field,
  keepComposedEnter,
  Select,
  StateLabel,
  useKeptFocus,
  useKeptTexts,
  useLatest,
  useLoaded,
  useWrites,
} from "@core";
import { type FormEvent, useEffect, useState } from "react";
import { PanelFailure } from "../fields/panel-failure";
import { RemoveButton } from "../fields/remove-button";
import {
  createFlowSchedule,
  deleteFlowSchedule,
  describeSchedule,
  type FlowSchedule,
  formatScheduleTime,
  listFlowSchedules,
  SCHEDULE_KINDS,
  type ScheduleKind,
  scheduleValueHint,
  updateFlowSchedule,
} from "./flow-schedules";

/**
 * The keys are the names by which the form binds its fields and by which a new schedule is read
 * from them.
 */
const EMPTY = { value: "", message: "" };
const KINDS = SCHEDULE_KINDS.map((kind) => ({ value: kind, label: kind }));

export interface FlowSchedulesPanelProps {
  flowId: string;
  /**
   * Only decides whether the notice above the list is shown; schedules can be edited either way.
   */
  flowActive: boolean;
  /** Told how many schedules are enabled, after every load. */
  onChange?: (count: number) => void;
}

/** When the engine runs a flow by itself. */
export function FlowSchedulesPanel({ flowId, flowActive, onChange }: FlowSchedulesPanelProps) {
  const panel = useKeptFocus<HTMLDivElement>();
  const loaded = useLoaded(flowId, listFlowSchedules, { failure: "Failed to load schedules" });
  const writes = useWrites();
  const [kind, setKind] = useState<ScheduleKind>("daily");
  const { fields, field, clear } = useKeptTexts(`flow-schedule:${flowId}`, EMPTY);
  const schedules = loaded.value;

  // Holds the newest callback, so the effect can depend on the schedules alone. Otherwise a parent
  // that passes a new function at each render would be told again each time.
  const tell = useLatest(onChange);
  useEffect(() => {
    // Nothing is told before the first load, whereas an empty list tells 0. With two enabled and
    // one paused it is 2.
    if (schedules) tell.current?.(schedules.filter(({ enabled }) => enabled).length);
  }, [schedules]);

  // The key names what is being written: "add" for the form, the schedule's id for a row. Pausing
  // and deleting share that id, so both buttons of a row are busy together.
  const write = async (key: string, send: () => Promise<unknown>, onDone?: () => void) => {
    // A write that didn't go through skips the load, and the rows stay as they are.
    if (await writes.write(key, send, onDone)) await loaded.reload();
  };

  const add = (event: FormEvent) => {
    event.preventDefault();
    const { value, message } = fields;
    const send = async () => {
      // Thrown within the write instead of checked before it, so an empty value is shown in the
      // same place as the engine's own refusals, and no request goes out.
      if (!value.trim()) throw new Error("Enter a schedule value.");
      return createFlowSchedule(flowId, { kind, value: value.trim(), message: message.trim() });
    };
    // The clearing is handed over, not called here, so a refused schedule keeps its texts for
    // another try.
    void write("add", send, clear);
  };

  const row = (schedule: FlowSchedule) => {
    const { id, enabled, next_run_at: next, last_run_at: last } = schedule;
    // Sends the opposite of what the row was drawn with: an enabled schedule gets false.
    const flip = () => write(id, () => updateFlowSchedule(flowId, id, !enabled));
    return (
      <li key={id} className="flow-bound">
        <div className="grow">
          <div className="cut">{describeSchedule(schedule)}</div>
          <div className="meta">
            next: {enabled ? formatScheduleTime(next) : "paused"}
            {last && ` · last: ${formatScheduleTime(last)}`}
          </div>
        </div>
        <Button
          small
          kind="quiet"
          title={enabled ? "Pause this schedule" : "Enable this schedule"}
          busy={writes.running(id)}
          // The second press of a double click would undo the first.
          onClick={({ detail }) => detail < 2 && void flip()}
        >
          <StateLabel tone={enabled ? "ok" : undefined}>{enabled ? "Enabled" : "Paused"}</StateLabel>
        </Button>
        <RemoveButton
          label="Delete schedule"
          busy={writes.running(id)}
          onRemove={() => void write(id, () => deleteFlowSchedule(flowId, id))}
        />
      </li>
    );
  };

  return (
    <div ref={panel} className="flow-panel">
      {!flowActive && (
        <p className="meta tone-attention">
          Schedules only fire while the flow status is <b>Active</b>.
        </p>
      )}
      {!schedules && loaded.loading && <StateLabel busy>Loading schedules…</StateLabel>}
      {schedules?.length === 0 && (
        <p className="meta">No schedules yet — add one below to run this flow automatically.</p>
      )}
      {schedules && schedules.length > 0 && <ul aria-label="Schedules">{schedules.map(row)}</ul>}
      <form className="flow-adding" onSubmit={add} onKeyDown={keepComposedEnter}>
        <div className="acts">
          <Select className="flow-choice" aria-label="Kind" options={KINDS} value={kind} onChange={setKind} />
          <Field aria-label="When" placeholder={scheduleValueHint(kind)} {...field("value")} />
        </div>
        <Field
          aria-label="Input message"
          placeholder="Input message seeded as {{user_message}} — optional"
          {...field("message")}
        />
        <Button small type="submit" busy={writes.running("add")}>
          Add schedule
        </Button>
      </form>
      <PanelFailure error={writes.error} loaded={loaded} />
    </div>
  );
}
