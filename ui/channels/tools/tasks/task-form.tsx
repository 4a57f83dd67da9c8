/*
 * Draws the form for a new channel task and turns each edit into a whole new task for the caller.
 * The draft lives outside: a field shows what task holds, and onChange gets a copy with one
 * property replaced. Submitting calls onCreate without arguments, so the caller creates from the
 * draft it already has.
 */
import { Button, Field, FieldNote, Select } from "@core";
import type { FormEvent } from "react";
import type { ChannelMember, Skin } from "../../record";
import type { NewChannelTask } from "./channel-task";

export const NO_WORDS = { title: "", description: "" };
/**
 * The priority has to be one of the lower-case values in PRIORITIES, or the select would have no
 * matching option.
 */
export const NO_CHOICES = { priority: "medium" };

const PRIORITIES = ["Low", "Medium", "High", "Urgent"].map((label) => ({ value: label.toLowerCase(), label }));

/**
 * The value is the bare id, which the form looks up in members again to get the whole assignee.
 * The empty value of "Unassigned" finds nobody and so clears the assignee.
 */
export const memberOptions = (members: readonly ChannelMember[]) =>
  members.map(({ member_id, member_type, name }) => ({
    value: member_id,
    label: `${member_type === "agent" ? "🤖" : "👤"} ${name}`,
  }));

export interface TaskFormProps {
  task: NewChannelTask;
  members: readonly ChannelMember[];
  skin: Skin;
  creating: boolean;
  error: string | null;
  onChange: (task: NewChannelTask) => void;
  onCreate: () => void;
  onCancel: () => void;
}

/**
 * Stands outside the component so that the ref stays the same function. React calls a new ref
 * function after every render, which would pull the focus back to the title while another field is
 * edited.
 */
const takeFocus = (field: HTMLInputElement | null) => field?.focus();

export function TaskForm({ task, members, skin, creating, error, onChange, onCreate, onCancel }: TaskFormProps) {
  const dots = skin === "new" ? "…" : "...";
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    onCreate();
  };
  return (
    <form className="channel-task-form" onSubmit={submit} aria-label="New task">
      <Field
        ref={takeFocus}
        aria-label="Title"
        placeholder={`Task title${dots}`}
        value={task.title}
        onChange={(event) => onChange({ ...task, title: event.target.value })}
      />
      <Select
        aria-label="Priority"
        options={PRIORITIES}
        value={task.priority}
        onChange={(priority) => onChange({ ...task, priority })}
      />
      <Field
        aria-label="Description"
        placeholder={`Description (optional)${dots}`}
        value={task.description}
        onChange={(event) => onChange({ ...task, description: event.target.value })}
      />
      <Select
        aria-label="Assignee"
        options={[{ value: "", label: "Unassigned" }, ...memberOptions(members)]}
        value={task.assignee?.member_id ?? ""}
        onChange={(id) => onChange({ ...task, assignee: members.find(({ member_id }) => member_id === id) })}
      />
      {error && <FieldNote error>{error}</FieldNote>}
      <span className="acts">
        <Button onClick={onCancel}>Cancel</Button>
        <Button kind="primary" type="submit" busy={creating} disabled={!task.title.trim()}>
          {skin === "new" ? "Create task" : "Create Task"}
        </Button>
      </span>
    </form>
  );
}
