/*
 * Shows a task key from a sentence as a button that passes the task on to onTaskOpen. As long as
 * the lookup holds no task, it is a plain link with the key as written; after that it is a chip
 * with a dot, the key and the status label.
 */
import { mergeClassNames, useLoaded } from "@core";
import { useEffect } from "react";
import { crewlineStatusLabel, followTasks, TASKS_BY_KEY } from "../../crewline";

/**
 * A status without an entry here gets the faint dot.
 */
const DOT_TONES: ReadonlyMap<string, string> = new Map([
  ["in_progress", "tone-working"],
  ["review", "tone-attention"],
  ["done", "tone-ok"],
]);

export interface TaskChipProps {
  taskKey: string;
  onTaskOpen: (taskIdOrKey: string) => void;
}

/** A task that a sentence names, with how it stands as soon as that is known. */
export function TaskChip({ taskKey, onTaskOpen }: TaskChipProps) {
  // The lookup uses upper case, so "task-7" asks for "TASK-7", while the link below keeps the
  // writer's spelling.
  const task = useLoaded(taskKey.toUpperCase(), TASKS_BY_KEY).value;
  useEffect(followTasks, []);
  if (!task) {
    return (
      <button
        type="button"
        className="text-link"
        title={`Open ${taskKey} in Crewline`}
        onClick={() => onTaskOpen(taskKey)}
      >
        {taskKey}
      </button>
    );
  }
  const { key, title, status, assigneeName } = task;
  const label = crewlineStatusLabel(status);
  return (
    <button
      type="button"
      className="object-chip"
      title={`${title} — ${label}${assigneeName ? ` · ${assigneeName}` : ""}`}
      onClick={() => onTaskOpen(key ?? taskKey)}
    >
      <span className={mergeClassNames("dot", DOT_TONES.get(status) ?? "faint")} />
      <span className="mono">{key ?? taskKey}</span>
      <span className="meta">{label}</span>
    </button>
  );
}
