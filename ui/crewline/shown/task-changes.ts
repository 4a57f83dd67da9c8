import { bridge, invalidate } from "@core";
import { useEffect, useRef } from "react";
import { TASKS_BY_KEY } from "./known-tasks";

const listeners = new Set<(idOrKey: string) => void>();
let isListening = false;

/** Keeps the tasks that messages name up to date, for as long as the page lives. */
export function followTasks(): void {
  const subscribe = bridge()?.onChannelEvent;
  if (isListening || !subscribe) return;
  isListening = true;
  subscribe(({ type, entity_type: entity, id }) => {
    if (!type.startsWith("work_object.invalidate") || entity !== "task" || typeof id !== "string") return;
    invalidate(TASKS_BY_KEY, id);
    for (const listener of [...listeners]) listener(id);
  });
}

/** Hears what others change on tasks. Each change is told twice, by the task's id and by its key. */
export function useTaskChanges(onChange: (idOrKey: string) => void): void {
  const latest = useRef(onChange);
  useEffect(() => {
    latest.current = onChange;
  });
  useEffect(() => {
    followTasks();
    const tell = (idOrKey: string) => latest.current(idOrKey);
    listeners.add(tell);
    return () => void listeners.delete(tell);
  }, []);
}
