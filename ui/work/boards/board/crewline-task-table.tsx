/*
 * Draws the tasks as a sortable table in which a click on a title, status, priority or assignee
 * replaces the text with an editor. At most one cell is edited at a time. An editor hands back a
 * string, which the column turns into a patch of one field for onUpdate; the cell shows the new
 * value once it comes back in the tasks. The key is the only cell that opens the task.
 */
import { mergeClassNames, type SelectOption, StatusCue, Table, type TableColumn } from "@core";
import type { UiMode } from "@shared/bridge";
import { type ReactNode, useState } from "react";
import { assigneeOptions } from "../../../channels";
import {
  CREWLINE_BOARD_STATUSES,
  type CrewlineAgent,
  type CrewlineTask,
  isClosedStatus,
  TASK_PRIORITIES,
  type TaskFields,
  taskStatusCue,
} from "../../../crewline";
import { PriorityMark, TaskKey } from "../frame/task-signs";
import { Assignee } from "./task-card";
import { ChoiceEditor, TitleEditor } from "./task-editors";

export interface CrewlineTaskTableProps {
  tasks: readonly CrewlineTask[];
  agents: readonly CrewlineAgent[];
  skin: UiMode;
  openId?: string;
  onUpdate: (task: CrewlineTask, patch: TaskFields) => void;
  onSelect: (task: CrewlineTask) => void;
  /** Stands after the last one. */
  end?: ReactNode;
}

type EditedField = "title" | "status" | "priority" | "assignee";

const PRIORITY_OPTIONS: SelectOption[] = TASK_PRIORITIES.map((value) => ({ value, label: value }));
const STATUS_OPTIONS: SelectOption[] = CREWLINE_BOARD_STATUSES.map(({ key, label }) => ({ value: key, label }));

/**
 * A status that isn't in the list is shown by its own raw text.
 */
const statusText = (status: string) => STATUS_OPTIONS.find(({ value }) => value === status)?.label ?? status;

/** A status of the service's own stays chosen, though nobody can choose it anew. */
const statusOptions = (status: string): SelectOption[] =>
  STATUS_OPTIONS.some(({ value }) => value === status)
    ? STATUS_OPTIONS
    : [{ value: status, label: `${status} · current server state`, disabled: true }, ...STATUS_OPTIONS];

const placeIn = (list: readonly string[], value: string | undefined) => {
  const place = list.indexOf(value ?? "");
  // The -1 of an unknown or missing value would sort ahead of the first place, 0, so it becomes
  // null.
  return place < 0 ? null : place;
};

/** By what a column sorts; null stands last whichever way. */
export const taskSortValue = {
  // Lower case keeps capitals from sorting ahead of small letters: "Beta" would otherwise come
  // before "alpha".
  Key: ({ key }: CrewlineTask) => key?.toLowerCase(),
  Title: ({ title }: CrewlineTask) => title.toLowerCase(),
  // Sorts by the place in the list of board statuses, not by the alphabet. A status outside that
  // list has no place and gives null.
  Status: ({ status }: CrewlineTask) =>
    placeIn(
      STATUS_OPTIONS.map(({ value }) => value),
      status,
    ),
  Priority: ({ priority }: CrewlineTask) => placeIn(TASK_PRIORITIES, priority),
  Assignee: ({ assigneeName }: CrewlineTask) => assigneeName?.toLowerCase(),
};

/** The tasks as a table whose cells are changed in place. */
export function CrewlineTaskTable(props: CrewlineTaskTableProps) {
  const { tasks, agents, skin, openId, onUpdate, onSelect, end } = props;
  // Held by task id and field and not by row, so the editor stays with its task when the rows are
  // sorted or loaded anew.
  const [edited, setEdited] = useState<{ id: string; field: EditedField } | null>(null);

  // Both the text and the editor are passed in as elements for each cell, but only the returned
  // one is mounted. An editor therefore starts afresh from the task's value each time its cell is
  // opened.
  const cell = (task: CrewlineTask, field: EditedField, shown: ReactNode, editor: ReactNode) =>
    edited?.id === task.id && edited.field === field ? (
      editor
    ) : (
      <button type="button" className="task-cell" onClick={() => setEdited({ id: task.id, field })}>
        {shown}
      </button>
    );
  // The props that all editors share. Saving doesn't close the editor by itself: the cell goes
  // back to text only when the editor calls onEnd.
  const editing = (task: CrewlineTask, label: string, change: (value: string) => TaskFields) => ({
    label,
    onSave: (value: string) => onUpdate(task, change(value)),
    onEnd: () => setEdited(null),
  });

  // Built at each render, because the cells read which one is being edited.
  const columns: TableColumn<CrewlineTask>[] = [
    {
      title: "Key",
      className: "task-id",
      sortBy: taskSortValue.Key,
      cell: (task) => (
        <button type="button" title="Open task" onClick={() => onSelect(task)}>
          <TaskKey>{task.key ?? "—"}</TaskKey>
        </button>
      ),
    },
    {
      title: "Title",
      kind: "name",
      sortBy: taskSortValue.Title,
      cell: (task) =>
        cell(
          task,
          "title",
          <span className={mergeClassNames("cut", isClosedStatus(task.status) && "task-over")}>{task.title}</span>,
          <TitleEditor value={task.title} {...editing(task, "Title", (title) => ({ title }))} />,
        ),
    },
    {
      title: "Status",
      sortBy: taskSortValue.Status,
      // Only the classic skin strikes out a cancelled status; the new one has a status cue at the
      // head of each row instead. The options depend on the task, since a status outside the list
      // must be added for the editor to show it as chosen.
      cell: (task) =>
        cell(
          task,
          "status",
          skin === "classic" && task.status === "cancelled" ? (
            <s>{statusText(task.status)}</s>
          ) : (
            statusText(task.status)
          ),
          <ChoiceEditor
            value={task.status}
            options={statusOptions(task.status)}
            {...editing(task, "Status", (status) => ({ status }))}
          />,
        ),
    },
    {
      title: "Priority",
      yields: true,
      sortBy: taskSortValue.Priority,
      // The editor gives back a plain string. Looking it up in TASK_PRIORITIES yields a value of
      // the type that the patch needs, or undefined for one that isn't a priority.
      cell: (task) =>
        cell(
          task,
          "priority",
          task.priority ? <PriorityMark priority={task.priority}>{task.priority}</PriorityMark> : "—",
          <ChoiceEditor
            value={task.priority ?? ""}
            placeholder="—"
            options={PRIORITY_OPTIONS}
            {...editing(task, "Priority", (value) => ({ priority: TASK_PRIORITIES.find((known) => known === value) }))}
          />,
        ),
    },
    {
      title: "Assignee",
      className: "task-member",
      yields: true,
      sortBy: taskSortValue.Assignee,
      // The editor knows no null, so an empty string stands for nobody. It is sent as null and not
      // as undefined, because applyTaskPatch takes undefined as no change and null as removing the
      // assignee.
      cell: (task) =>
        cell(
          task,
          "assignee",
          <Assignee task={task} skin={skin} />,
          <ChoiceEditor
            value={task.assignedAgentId ?? ""}
            options={assigneeOptions(agents, task.assignedAgentId ?? "")}
            {...editing(task, "Assignee", (id) => ({ assignedAgentId: id || null }))}
          />,
        ),
    },
  ];

  // What is passed as end stands inside the scrolling box, so it is reached by scrolling past the
  // last row.
  return (
    <div className="scroll task-table">
      <Table
        label="Tasks"
        columns={columns}
        rows={tasks}
        keyOf={({ id }) => id}
        lead={
          skin === "new"
            ? ({ status }) => <StatusCue kind={taskStatusCue(status)} label={statusText(status)} />
            : undefined
        }
        current={openId}
        empty={<p className="task-none meta">No tasks on this board.</p>}
      />
      {end}
    </div>
  );
}
