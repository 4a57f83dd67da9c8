/*
 * Collects what a new task needs and passes it on once it is complete. TaskFields holds the state,
 * and the smaller fields only show values and report changes to it. On each render the planned
 * time is worked out from the form, and the task from that time and the chosen agent; a null task
 * keeps the submit button disabled and hides the consent text. After a successful creation part of
 * the form is cleared, and after a failed one it all stays.
 */
import { Button, Chip, Clamp, Field, Labelled, type Loaded, Segmented, Select, TextArea, useKeptText } from "@core";
import { type FormEvent, useState } from "react";
import {
  normaliseWeekdays,
  ROUTINE_TEMPLATES,
  routineConsentText,
  WEEKDAY_DISPLAY_ORDER,
  WEEKDAY_SHORT_NAMES,
  weekdaySetLabel,
} from "../../../../agents";
import type { ChannelMember } from "../../../record";
import type { NewChannelTask, SchedulableSkill } from "./channel-task-requests";
import {
  cadenceOf,
  type DeviceTime,
  FRESH_FORM,
  newTaskOf,
  type PlannedTime,
  plannedTime,
  SCHEDULE_MIN_INTERVAL_MINUTES,
  SCHEDULED_PROMPT_MAX_CHARS,
  type TaskForm,
  withTemplate,
} from "./new-task";

/**
 * The values are those of TaskForm's mode; as const keeps them literal, so that setMode receives a
 * mode and not just a string.
 */
const MODES = [
  { value: "prompt", label: "Prompt" },
  { value: "skill", label: "Skill" },
] as const;

/**
 * These values are also what is sent as schedule_kind, so changing one changes the request and not
 * just the form.
 */
const KINDS = [
  { value: "daily", label: "Daily" },
  { value: "interval", label: "Interval" },
  { value: "once", label: "Once" },
] as const;

/**
 * Both value and error can be absent, which is the state before and during loading.
 */
type Skills = Loaded<{ skills: SchedulableSkill[]; warning: string | null }>;

export interface NewTaskFormProps {
  channelSlug: string;
  agents: readonly ChannelMember[];
  skills: Skills;
  onWantSkills: () => void;
  /** Whether the engine can keep a daily task to some days. */
  hasWeekdays: boolean;
  device: DeviceTime;
  isCreating: boolean;
  /** Tells whether the task was made. */
  onCreate: (task: NewChannelTask) => Promise<boolean>;
}

/**
 * TaskFields is mounted only while there is an agent. When the last one goes, the choices made in
 * it are lost with it.
 */
export function NewTaskForm(props: NewTaskFormProps) {
  return (
    <section className="config-new-task" aria-label="New task">
      <h2>New task</h2>
      {props.agents.length ? (
        <TaskFields {...props} />
      ) : (
        <p className="meta">Add an agent to this channel to schedule tasks.</p>
      )}
    </section>
  );
}

function TaskFields(props: NewTaskFormProps) {
  const { channelSlug, agents, skills, onWantSkills, hasWeekdays, device, isCreating, onCreate } = props;
  // Everything but the prompt lives here. FRESH_FORM also has a prompt, but the kept one replaces
  // it below.
  const [choices, setChoices] = useState(FRESH_FORM);
  // Kept under a key with the channel's slug, so that each channel has its own draft.
  const [prompt, setPrompt, endPrompt] = useKeptText(`channel-task:${channelSlug}`);
  // The prompt comes last so that it wins over the one in choices.
  const form = { ...choices, prompt };
  // Merges into the latest choices, so two changes in a row don't undo each other. The prompt is
  // compared with undefined because an empty text is a change too: it is how the field gets
  // cleared.
  const change = (changes: Partial<TaskForm>) => {
    setChoices((before) => ({ ...before, ...changes }));
    if (changes.prompt !== undefined) setPrompt(changes.prompt);
  };
  // Null while the input gives no usable time. The clock is read on each render, so whether a
  // single date lies in the future is judged anew each time.
  const time = plannedTime(form, hasWeekdays, device, Date.now());
  // It may have left the channel since it was chosen.
  const agent = agents.find(({ member_id }) => member_id === form.agentId);
  // Without an agent there is no task, however complete the rest is.
  const task = agent ? newTaskOf(form, time, device) : null;

  const submit = async (event: FormEvent) => {
    // Keeps the browser from sending the form itself and reloading the page.
    event.preventDefault();
    // A false from onCreate means the task was not made; returning here leaves all fields filled
    // for another try.
    if (!task || !(await onCreate(task))) return;
    // Only what belonged to this one task is emptied, together with the prompt. Agent, mode, kind,
    // time and days stay for the next task.
    change({ skillId: "", onceAt: "" });
    endPrompt();
  };
  // Choosing the skill mode is what asks for the library, so a user who only writes prompts
  // doesn't cause that request. Asking again does no harm, as the parent merely sets a flag that
  // is already set.
  const setMode = (mode: TaskForm["mode"]) => {
    change({ mode });
    if (mode === "skill") onWantSkills();
  };
  return (
    <form onSubmit={submit}>
      <Labelled label="Quick start">
        <span className="config-chips">
          {ROUTINE_TEMPLATES.map((template) => (
            <button
              key={template.id}
              type="button"
              className="chip"
              data-testid="schedule-quickstart"
              onClick={() => change(withTemplate(form, template))}
            >
              {template.label}
            </button>
          ))}
        </span>
      </Labelled>
      <Labelled label="Agent">
        <Select
          options={[
            { value: "", label: "— Select agent —" },
            ...agents.map(({ member_id: value, name: label }) => ({ value, label })),
          ]}
          value={form.agentId}
          onChange={(agentId) => change({ agentId })}
        />
      </Labelled>
      <Segmented label="What runs" options={MODES} value={form.mode} onChange={setMode} />
      {form.mode === "prompt" ? (
        <Labelled label="Prompt" note={`${form.prompt.length}/${SCHEDULED_PROMPT_MAX_CHARS}`}>
          <TextArea
            rows={3}
            maxLength={SCHEDULED_PROMPT_MAX_CHARS}
            placeholder="What should the agent do on each run?"
            value={form.prompt}
            onChange={(event) => change({ prompt: event.target.value })}
          />
        </Labelled>
      ) : (
        <SkillField skills={skills} skillId={form.skillId} onChange={(skillId) => change({ skillId })} />
      )}
      <div className="config-when">
        <Labelled label="Schedule">
          <Select options={KINDS} value={form.kind} onChange={(kind) => change({ kind })} />
        </Labelled>
        <TimeField form={form} time={time} device={device} onChange={change} />
      </div>
      {form.kind === "daily" && hasWeekdays && (
        <Weekdays days={form.weekdays} zone={device.zone} onChange={(weekdays) => change({ weekdays })} />
      )}
      {task && time && agent && (
        <p className="meta" data-testid="schedule-consent">
          {routineConsentText(agent.name, channelSlug, cadenceOf(form.kind, time, device))}
        </p>
      )}
      <Button kind="primary" type="submit" busy={isCreating} busyLabel="Creating…" disabled={!task || isCreating}>
        Create task
      </Button>
    </form>
  );
}

interface SkillFieldProps {
  skills: Skills;
  skillId: string;
  onChange: (skillId: string) => void;
}

/**
 * The select always has the empty option, which says "Loading…" until there is a value or an
 * error.
 */
function SkillField({ skills: { value, error }, skillId, onChange }: SkillFieldProps) {
  // An error counts as loaded too, as otherwise the select would say "Loading…" for good after a
  // failure.
  const isLoaded = Boolean(value || error);
  // The error is only the default for a missing warning. Without a value it is shown as the
  // warning; a value with a null warning keeps the null, since defaults replace undefined and not
  // null. The note about an empty library therefore doesn't appear after a failed load.
  const { skills = [], warning = error } = value ?? {};
  // Undefined for the empty choice and for a skill that has left the library; no description is
  // shown then.
  const chosen = skills.find(({ id }) => id === skillId);
  return (
    <Labelled label="Skill">
      <Select
        options={[
          { value: "", label: isLoaded ? "— Select skill —" : "Loading…" },
          ...skills.map(({ id, name, emoji }) => ({ value: id, label: emoji ? `${emoji} ${name}` : name })),
        ]}
        value={skillId}
        onChange={onChange}
      />
      {warning && <p className="tone-attention">{warning}</p>}
      {isLoaded && !warning && skills.length === 0 && <p className="meta">No skills in the library yet.</p>}
      {chosen?.description && <Clamp as="p">{chosen.description}</Clamp>}
    </Labelled>
  );
}

interface TimeFieldProps {
  form: TaskForm;
  /**
   * Null for input that can't be used yet; here it only decides about the UTC note.
   */
  time: PlannedTime | null;
  device: DeviceTime;
  onChange: (changes: Partial<TaskForm>) => void;
}

/**
 * Each kind has its own text in the form (onceAt, minutes, dailyAt), so switching to another kind
 * and back keeps what was entered.
 */
function TimeField({ form, time, device, onChange }: TimeFieldProps) {
  if (form.kind === "once")
    return (
      <Labelled label="When (local time, must be future)">
        <Field
          type="datetime-local"
          value={form.onceAt}
          onChange={({ target }) => onChange({ onceAt: target.value })}
        />
      </Labelled>
    );
  // The minutes stay a text while typing, and min only guides the browser's field. What counts is
  // decided by plannedTime, which refuses "14" and takes "15.9" as 15.
  if (form.kind === "interval")
    return (
      <Labelled label={`Every (minutes, min ${SCHEDULE_MIN_INTERVAL_MINUTES})`}>
        <Field
          type="number"
          min={SCHEDULE_MIN_INTERVAL_MINUTES}
          value={form.minutes}
          onChange={({ target }) => onChange({ minutes: target.value })}
        />
      </Labelled>
    );
  // The note appears only where the time sent differs from the one entered: 09:00 at an offset of
  // -120 reads "= 07:00 UTC". A time with days is sent as local time with its zone, and at offset
  // 0 both are the same.
  const inUtc = time && !time.days && device.offset !== 0 ? `= ${time.value} UTC` : undefined;
  return (
    <Labelled label="At (your local time)" note={inUtc}>
      <Field type="time" value={form.dailyAt} onChange={({ target }) => onChange({ dailyAt: target.value })} />
    </Labelled>
  );
}

interface WeekdaysProps {
  /**
   * In the order they were pressed. An empty list means that no day is chosen, not every day, and
   * yields no task.
   */
  days: readonly number[];
  zone: string;
  onChange: (days: number[]) => void;
}

/**
 * Pressing a day appends it and releasing it filters it out: [1, 2] becomes [1, 2, 5] and then [1,
 * 2] again. The chips follow WEEKDAY_DISPLAY_ORDER, whatever the order of the list.
 */
function Weekdays({ days, zone, onChange }: WeekdaysProps) {
  const some = normaliseWeekdays(days);
  // The empty list is asked about first, so that it doesn't read as "Every day", which is what a
  // choice without a normalised set means. The set is passed on as text, such as "1,2,3,4,5".
  const meaning =
    days.length === 0 ? "Pick at least one day." : some ? `${weekdaySetLabel(some.join())}, in ${zone}` : "Every day";
  return (
    <Labelled label="On" note={meaning} data-testid="schedule-weekdays">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame */}
      <span className="config-chips days" role="group" aria-label="Days of the week">
        {WEEKDAY_DISPLAY_ORDER.map((day) => (
          <Chip
            key={day}
            pressed={days.includes(day)}
            onChange={(isOn) => onChange(isOn ? [...days, day] : days.filter((other) => other !== day))}
          >
            {WEEKDAY_SHORT_NAMES[day]}
          </Chip>
        ))}
      </span>
    </Labelled>
  );
}
