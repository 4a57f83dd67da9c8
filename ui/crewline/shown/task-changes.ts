import { bridge, invalidate, listenerSet, onLineBack, useLatest } from "@core";
import { useEffect } from "react";
import { TASKS_BY_KEY } from "./known-tasks";

const changes = listenerSet<[idOrKey: string]>();
let isListening = false;

/** Keeps the tasks that messages name up to date, for as long as the page lives. */
export function followTasks(): void {
  const subscribe = bridge()?.onChannelEvent;
  if (isListening || !subscribe) return;
  isListening = true;
  onLineBack(() => invalidate(TASKS_BY_KEY));
  subscribe(({ type, entity_type: entity, id }) => {
    if (!type.startsWith("work_object.invalidate") || entity !== "task" || typeof id !== "string") return;
    invalidate(TASKS_BY_KEY, id);
    changes.tell(id);
  });
}

/** Hears what others change on tasks. Each change is told twice, by the task's id and by its key. */
export function useTaskChanges(onChange: (idOrKey: string) => void): void {
  const latest = useLatest(onChange);
  useEffect(() => {
    followTasks();
    return changes.add((idOrKey) => latest.current(idOrKey));
  }, []);
}
