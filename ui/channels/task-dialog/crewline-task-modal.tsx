/*
 * Shows the form in which a Crewline task is written or changed, and hands the resulting fields to
 * the caller's onSubmit. The task or the defaults are turned into form strings once, at the first
 * render. That start is the base of the kept form, of the status choices and of the check whether
 * others have changed the title or description meanwhile. Inputs write into the kept form through
 * set and typed, and a submit turns it into fields with taskFieldsOf. Leaving goes through the
 * local onClose, which also drops the kept text.
 */
import {
  Button,
  clashText,
  Dialog,
  DialogError,
  DialogLine,
  dropKeptText,
  Field,
  Labelled,
  Select,
  type SelectOption,
  TextArea,
  useKeptForm,
  useWrites,
} from "@core";
import { Bot, SlidersHorizontal, SquareCheckBig, SquareKanban, TextAlignStart, Type, User } from "lucide-react";
import { type FormEvent, useState } from "react";
import {
  CREWLINE_BOARD_STATUSES,
  type CrewlineAgent,
  type CrewlineBoard,
  TASK_PRIORITIES,
  taskPriorityLabel,
} from "../../crewline";
import { assigneeOptions, ownerOptions } from "./agent-choices";
import {
  type EditedTask,
  type NewTaskFields,
  type TaskDefaults,
  type TaskForm,
  taskFieldsOf,
  taskFormOf,
} from "./task-fields";
import "./task-dialog.css";

const PRIORITY_OPTIONS = TASK_PRIORITIES.map((value) => ({ value, label: taskPriorityLabel(value) }));

export interface CrewlineTaskModalProps extends TaskDefaults {
  mode: "create" | "edit";
  /** The task to edit, as it was when the dialog was opened. */
  task?: EditedTask & { id: string };
  /** The same task as it has become since. */
  taskNow?: EditedTask;
  /**
   * Fills both the assignee and the owner choices.
   */
  agents: readonly CrewlineAgent[];
  /** Given where the user chooses the board. */
  boards?: readonly CrewlineBoard[];
  /**
   * Read at the first render only; a later value does not move the choice.
   */
  defaultBoardId?: string;
  onClose: () => void;
  /** Saves the task; a failure's message is shown. */
  onSubmit: (fields: NewTaskFields) => Promise<unknown>;
}

/** A column of the board's own stays chosen, though nobody can choose it anew. */
function statusOptions(current: string): SelectOption[] {
  const fixed = CREWLINE_BOARD_STATUSES.map(({ key, label }) => ({ value: key, label }));
  // A status among the fixed columns needs no entry of its own; any other gets one in front, so
  // that the select has an option for its value.
  if (fixed.some(({ value }) => value === current)) return fixed;
  return [{ value: current, label: `${current} · current server state`, disabled: true }, ...fixed];
}

/** Writes a task for the task boards, or changes one. */
export function CrewlineTaskModal(props: CrewlineTaskModalProps) {
  const { mode, taskNow, agents, boards = [], onSubmit } = props;
  // A task passed in create mode is ignored. The heading, the button's text, the kept name and the
  // fields sent all follow this value and not the mode.
  const task = mode === "edit" ? props.task : undefined;
  // Held in state so that later props cannot move the base. If it moved, a new default title would
  // change the kept name in the middle of typing, and clash would compare with something the user
  // never began from.
  const [start] = useState(() => taskFormOf(task, props));
  /** What is written ends with the dialog, but not with the program. A message may have begun it. */
  const keptName = task ? `edit-task:${task.id}` : `crewline-task:${start.title}`;
  const [form, change] = useKeptForm(keptName, () => start);
  const [chosenBoard, setBoard] = useState(props.defaultBoardId);
  // Worked out at each render and not stored, so boards that arrive after the first render still
  // give a default. The user's choice, or the default board, goes before the first board.
  const board = chosenBoard ?? boards[0]?.id ?? "";
  const writes = useWrites("Failed to save the task.");
  const isNamed = form.title.trim() !== "";

  // Selects hand over the bare value and use this directly; typed wraps it for inputs that hand
  // over an event.
  const set = (name: keyof TaskForm) => (value: string) => change({ [name]: value });
  const typed = (name: keyof TaskForm) => ({
    value: form[name],
    onChange: (event: { target: { value: string } }) => set(name)(event.target.value),
  });
  // Drops the text before telling the caller. Without this, the next dialog with the same kept
  // name would open with the words of this one.
  const onClose = () => {
    dropKeptText(keptName);
    props.onClose();
  };
  // Without news of the task this is the start itself, so clash finds nothing.
  const now = taskNow ? taskFormOf(taskNow, {}) : start;
  // Warns only when the user and others have both changed the field, and differently. Begun as
  // "Mast", now "Foremast" and written "Mainmast" gives a warning; if the form still says "Mast",
  // or others also wrote "Mainmast", there is none.
  const clash = (name: "title" | "description") =>
    ![start[name], form[name]].includes(now[name]) && form[name] !== start[name] && clashText(name);
  const save = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would load a page.
    event.preventDefault();
    // A board is sent only where the user could choose one; a default board without a list of
    // boards is left out.
    const fields = taskFieldsOf(form, task, boards.length > 0 ? board : undefined);
    // The name "save" must match the one given to writes.running below, which makes the button
    // busy.
    void writes.write("save", () => onSubmit(fields), onClose);
  };
  const title = task ? "Edit Task" : "New Task";

  return (
    <Dialog
      icon={SquareCheckBig}
      title={title}
      aside={task && <span className="meta mono">{task.key}</span>}
      onClose={onClose}
      className="task-dialog"
    >
      <form onSubmit={save}>
        <div className="scroll task-form">
          {boards.length > 0 && (
            <DialogLine icon={SquareKanban}>
              <Labelled label="Board">
                <Select
                  options={boards.map(({ id, name }) => ({ value: id, label: name }))}
                  value={board}
                  onChange={setBoard}
                />
              </Labelled>
            </DialogLine>
          )}
          <DialogLine icon={Type}>
            <Labelled
              label="Title"
              error={isNamed || form.title === start.title ? clash("title") : "A title is required."}
            >
              <Field placeholder="What needs to be done?" data-autofocus {...typed("title")} />
            </Labelled>
          </DialogLine>
          <DialogLine icon={TextAlignStart}>
            <Labelled label="Description" error={clash("description")}>
              <TextArea rows={3} placeholder="Add detail, acceptance criteria, links…" {...typed("description")} />
            </Labelled>
          </DialogLine>
          <DialogLine icon={SlidersHorizontal}>
            <div className="task-pairs">
              <Labelled label="Status">
                <Select options={statusOptions(start.status)} value={form.status} onChange={set("status")} />
              </Labelled>
              <Labelled label="Priority">
                <Select options={PRIORITY_OPTIONS} value={form.priority} onChange={set("priority")} />
              </Labelled>
              <Labelled label="Story points">
                <Field type="number" min={0} step="any" placeholder="—" {...typed("storyPoints")} />
              </Labelled>
              <Labelled label="Due date">
                <Field type="date" {...typed("dueDate")} />
              </Labelled>
            </div>
          </DialogLine>
          <DialogLine icon={Bot}>
            <Labelled label="Assignee" note={agents.length === 0 && "No Crewline members loaded for this workspace."}>
              <Select
                options={assigneeOptions(agents, start.assignedAgentId)}
                value={form.assignedAgentId}
                onChange={set("assignedAgentId")}
              />
            </Labelled>
          </DialogLine>
          <DialogLine icon={User}>
            <Labelled
              label="Owner — accountable human"
              note="Required when every assignee is an AI agent — without one the create is rejected."
            >
              <Select options={ownerOptions(agents)} value={form.ownerId} onChange={set("ownerId")} />
            </Labelled>
          </DialogLine>
        </div>
        <DialogError>{writes.error}</DialogError>
        <div className="dialog-acts">
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="primary" type="submit" disabled={!isNamed} busy={writes.running("save")} busyLabel="Saving…">
            {task ? "Save changes" : "Create task"}
          </Button>
        </div>
      </form>
    </Dialog>
  );
}
