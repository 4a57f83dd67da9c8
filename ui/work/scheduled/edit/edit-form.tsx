/*
 * Lets the user change a task's text or schedule in two steps: first a form, then a card that
 * lists old and new values and sends the update. The form state is kept under a name tied to the
 * task id, and each render derives the patch and the fault from it, so neither can lag behind what
 * is typed. Submitting swaps the form for the card, but only with a non-empty patch and no fault;
 * Back returns to the same form state. A successful save and Cancel both drop the kept text before
 * the parent is told.
 */
import { Button, dropKeptText, Field, Labelled, Select, TextArea, useKeptForm, useWrites } from "@core";
import { type FormEvent, useState } from "react";
import {
  isoOfLocalInput,
  localInputOf,
  MIN_INTERVAL_MINUTES,
  type ScheduleForm,
  scheduleChangeRows,
  scheduleEditPatch,
  scheduleFormOf,
  validateScheduleForm,
} from "../schedule-form";
import { updateScheduledTask } from "../scheduled-client";
import { scheduledErrorText } from "../scheduled-errors";
import type { ScheduledTask } from "../scheduled-records";

/**
 * The order matters: a reminder is offered KINDS.slice(2), which is "once" alone, so that entry
 * has to stay third and last.
 */
const KINDS = [
  { value: "daily", label: "Daily" },
  { value: "interval", label: "Every N minutes" },
  { value: "once", label: "Once" },
] as const;
/**
 * Switching the kind also replaces the value, because the kinds read it differently: "09:00" left
 * over from a daily task would fail as a number of minutes.
 */
const FIRST_VALUES: Record<ScheduleForm["kind"], string> = { daily: "09:00", interval: "60", once: "" };

export interface ScheduledTaskEditFormProps {
  task: ScheduledTask;
  onSaved: (task: ScheduledTask) => void;
  onCancel: () => void;
}

/** Changes what a task does or when; the user sees the changes before they are saved. */
export function ScheduledTaskEditForm({ task, onSaved, onCancel }: ScheduledTaskEditFormProps) {
  // Holds the task id so that the drafts of two tasks stay apart. The same name must go to
  // dropKeptText, or the draft would survive.
  const name = `edit-scheduled:${task.id}`;
  const [form, change] = useKeptForm(name, () => scheduleFormOf(task));
  const [isConfirming, setConfirming] = useState(false);
  // The draft goes first, so that a later edit of this task starts from the saved record and not
  // from the old draft.
  const saved = (changed: ScheduledTask) => {
    dropKeptText(name);
    onSaved(changed);
  };
  const cancel = () => {
    dropKeptText(name);
    onCancel();
  };
  const patch = scheduleEditPatch(form, task);
  const hasChanges = Object.keys(patch).length > 0;
  // The clock is read at each render, so a one-off time that passes while the form is open is
  // noticed at the next render, not at the moment itself.
  const fault = validateScheduleForm(form, Date.now(), task);
  const isReminder = task.mode === "notify";

  // Stands below the hooks, since React needs the same hooks to run in each render. The form's
  // fields unmount here, but their state lives in this component, so Back shows them as they were.
  if (isConfirming)
    return <ChangesCard task={task} patch={patch} onSaved={saved} onBack={() => setConfirming(false)} />;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Repeats the condition of the submit button, so that reaching the card does not depend on the
    // button alone.
    if (hasChanges && !fault) setConfirming(true);
  };
  return (
    <form className="words scheduled-form" aria-label="Edit task" onSubmit={submit}>
      <h3 className="strong">Edit task</h3>
      <Labelled label={isReminder ? "Reminder text" : "Instructions"}>
        <TextArea rows={4} autoFocus value={form.text} onChange={(event) => change({ text: event.target.value })} />
      </Labelled>
      <div className="scheduled-fields">
        <Labelled label="Repeats">
          <Select
            options={isReminder ? KINDS.slice(2) : KINDS}
            value={form.kind}
            onChange={(kind) => change({ kind, value: FIRST_VALUES[kind] })}
          />
        </Labelled>
        <TimeField form={form} onChange={(value) => change({ value })} />
        <Labelled label="Timezone">
          <Field value={form.zone} onChange={(event) => change({ zone: event.target.value })} />
        </Labelled>
      </div>
      {hasChanges && fault && (
        <p className="tone-danger" role="alert">
          {fault}
        </p>
      )}
      <div className="acts">
        <Button type="submit" kind="primary" disabled={!hasChanges || fault !== null}>
          Review changes
        </Button>
        <Button onClick={cancel}>Cancel</Button>
      </div>
    </form>
  );
}

/**
 * Shows the one string in form.value with the input that fits its kind. Only "once" converts,
 * between the stored ISO moment and the local text of the input; the other kinds pass the string
 * through as typed.
 */
function TimeField({ form, onChange }: { form: ScheduleForm; onChange: (value: string) => void }) {
  const { kind, value, zone } = form;
  if (kind === "once")
    return (
      <Labelled label="Date and time">
        <Field
          type="datetime-local"
          value={localInputOf(value)}
          onChange={(event) => onChange(isoOfLocalInput(event.target.value))}
        />
      </Labelled>
    );
  // The value stays a string here and in the patch; validateScheduleForm turns it into a number
  // only to check it.
  if (kind === "interval")
    return (
      <Labelled label={`Every (minutes, at least ${MIN_INTERVAL_MINUTES})`}>
        <Field
          type="number"
          min={MIN_INTERVAL_MINUTES}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      </Labelled>
    );
  // A blank zone gives the label "Time (timezone)", and " Europe/Berlin " gives "Time
  // (Europe/Berlin)".
  return (
    <Labelled label={`Time (${zone.trim() || "timezone"})`}>
      <Field type="time" value={value} onChange={(event) => onChange(event.target.value)} />
    </Labelled>
  );
}

interface ChangesCardProps {
  task: ScheduledTask;
  patch: ReturnType<typeof scheduleEditPatch>;
  onSaved: (task: ScheduledTask) => void;
  onBack: () => void;
}

/**
 * Builds its rows and its request from the same patch, so the user confirms what is sent. The note
 * about revoked permissions needs both a changed prompt and a task in "agent" mode; a new schedule
 * alone does not bring it up.
 */
function ChangesCard({ task, patch, onSaved, onBack }: ChangesCardProps) {
  const { error, running, write } = useWrites();
  const isSaving = running();
  const save = () =>
    void write(
      "save",
      () =>
        updateScheduledTask(task.id, patch).catch((failure: unknown) => {
          // Throws again rather than returning the text: a returned value would settle the promise
          // as a success, and onSaved expects a task.
          throw new Error(scheduledErrorText("edit", failure));
        }),
      onSaved,
    );
  return (
    <section className="ask scheduled-confirm" aria-label="Confirm changes">
      <h3 className="ask-title">Confirm your changes</h3>
      <dl className="pairs">
        {scheduleChangeRows(patch, task).map(({ label, from, to }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd className="as-written">
              <del className="scheduled-was">{from}</del>
              {to}
            </dd>
          </div>
        ))}
      </dl>
      {patch.prompt !== undefined && task.mode === "agent" && (
        <p className="meta">
          Changing the instructions revokes the permissions you approved earlier. The agent will ask again on its next
          run.
        </p>
      )}
      {error && (
        <p className="tone-danger" role="alert">
          {error}
        </p>
      )}
      <div className="ask-acts">
        <Button kind="primary" autoFocus busy={isSaving} onClick={save}>
          Save changes
        </Button>
        <Button disabled={isSaving} onClick={onBack}>
          Back
        </Button>
      </div>
    </section>
  );
}
