import { TASK_PRIORITIES, type TaskFields, type TaskPriority } from "../../crewline";

/** As much of a task as the dialog changes. */
export interface EditedTask {
  key?: string | null;
  title: string;
  description?: string | null;
  status: string;
  priority?: string | null;
  storyPoints?: number | null;
  dueDate?: string | null;
  assignedAgentId?: string | null;
  owner?: { id: string } | null;
  ownerId?: string | null;
}

/** A task always has a title. */
export type NewTaskFields = TaskFields & { title: string };

/** What stands in the form; empty where nothing is chosen. */
export interface TaskForm {
  title: string;
  description: string;
  status: string;
  priority: TaskPriority;
  storyPoints: string;
  dueDate: string;
  assignedAgentId: string;
  ownerId: string;
}

export interface TaskDefaults {
  defaultStatus?: string;
  defaultTitle?: string;
  defaultDescription?: string;
}

export function taskFormOf(task: EditedTask | undefined, defaults: TaskDefaults): TaskForm {
  return {
    title: task?.title || defaults.defaultTitle || "",
    description: task?.description || defaults.defaultDescription || "",
    status: task?.status || defaults.defaultStatus || "todo",
    priority: TASK_PRIORITIES.find((known) => known === task?.priority) ?? "medium",
    storyPoints: task?.storyPoints == null ? "" : String(task.storyPoints),
    dueDate: /^\d{4}-\d{2}-\d{2}/.exec(task?.dueDate ?? "")?.[0] ?? "",
    assignedAgentId: task?.assignedAgentId || "",
    ownerId: task?.owner?.id || task?.ownerId || "",
  };
}

/** What of a form is sent. In a task that exists, an emptied date, assignee or owner is cleared. */
export function taskFieldsOf(form: TaskForm, task: EditedTask | undefined, boardId?: string): NewTaskFields {
  const chosen = (value: string) => value || (task ? null : undefined);
  const points = form.storyPoints.trim() ? Number(form.storyPoints) : Number.NaN;
  return {
    title: form.title.trim(),
    description: form.description.trim() || undefined,
    status: form.status === task?.status ? undefined : form.status,
    priority: form.priority,
    storyPoints: Number.isFinite(points) ? points : undefined,
    dueDate: chosen(form.dueDate),
    assignedAgentId: chosen(form.assignedAgentId),
    ownerId: chosen(form.ownerId),
    boardId: boardId || undefined,
  };
}
