import type { CrewlineTask, TaskFields } from "../../../crewline";

interface Change {
  /** As the service knows the task. */
  saved: CrewlineTask;
  patches: TaskFields[];
  last: Promise<unknown>;
}

export interface TaskChangesOptions {
  apply: (task: CrewlineTask, patch: TaskFields) => CrewlineTask;
  show: (task: CrewlineTask) => void;
  send: (id: string, patch: TaskFields) => Promise<CrewlineTask>;
}

/**
 * Shows each change of a task at once and sends them one after the other, so that the answer to one never undoes the
 * next. A refused one alone is taken back.
 */
export function taskChanges({ apply, show, send }: TaskChangesOptions) {
  const open = new Map<string, Change>();

  return async (task: CrewlineTask, patch: TaskFields): Promise<CrewlineTask> => {
    const change = open.get(task.id) ?? { saved: task, patches: [], last: Promise.resolve() };
    open.set(task.id, change);
    const showNow = () => show(change.patches.reduce(apply, change.saved));
    change.patches.push(patch);
    showNow();
    const sent = change.last.then(() => send(task.id, patch));
    change.last = sent.catch(() => undefined);
    try {
      change.saved = await sent;
      return change.saved;
    } finally {
      change.patches.splice(change.patches.indexOf(patch), 1);
      if (change.patches.length === 0) open.delete(task.id);
      showNow();
    }
  };
}
