/*
 * Fetches single tasks from the boards' API, by id or by key, and turns each answer into a flat
 * record in which a value that was not given is null. Both ways go through `fetchTask`, which
 * keeps a task that does not exist (null) apart from a request that failed (a rejection). Lookups
 * by key can be shared through `TASKS_BY_KEY`; `lookupTaskByKey` does so and gives up that
 * difference.
 */
import { fetchShared, fetchWithTimeout, sharedQuery, stripControlChars } from "@core";
import { asFields, filledText } from "../wire-values";

/** A task of the boards, as far as messages show it. */
export interface CrewlineTask {
  id: string;
  key: string | null;
  title: string;
  status: string;
  assigneeName: string | null;
  priority: string | null;
  dueDate: string | null;
  createdAt: string | null;
  updatedAt: string | null;
}

/** The boards' states in their order. */
export const CREWLINE_BOARD_STATUSES: readonly { value: string; label: string }[] = [
  { value: "todo", label: "To Do" },
  { value: "in_progress", label: "In Progress" },
  { value: "blocked", label: "Blocked" },
  { value: "review", label: "Review" },
  { value: "done", label: "Done" },
  { value: "cancelled", label: "Cancelled" },
];

export const taskPriorityLabel = (priority: string): string => priority.charAt(0).toUpperCase() + priority.slice(1);

/**
 * A state that the boards do not list is shown as it came.
 */
export const crewlineStatusLabel = (status: string): string =>
  CREWLINE_BOARD_STATUSES.find(({ value }) => value === status)?.label ?? status;

const TASK_KEY = /^TASK-\d+$/i;
/**
 * One character and 7 to 63 more, so 8 to 64 in all.
 */
const TASK_ID = /^[A-Za-z0-9][\w-]{7,63}$/;
const TIMEOUT_MS = 20_000;

export function crewlineTaskIdFromUrl(address: string): string | null {
  // The constructor throws on what is no full address, so that is asked first.
  const id = URL.canParse(address) ? new URL(address).searchParams.get("task") : null;
  return id && TASK_ID.test(id) ? id : null;
}

function parseTask(value: unknown): CrewlineTask | null {
  const task = asFields(value);
  const id = filledText(task?.id);
  // Without an id there is nothing to open or look up, so the answer counts as no task.
  if (!task || !id) return null;
  return {
    id,
    key: filledText(task.taskKey) ?? filledText(task.key),
    title: stripControlChars(task.title),
    status: filledText(task.status) ?? "todo",
    assigneeName: filledText(asFields(task.assignedAgent)?.name) ?? filledText(asFields(task.owner)?.name),
    priority: filledText(task.priority),
    dueDate: filledText(task.dueDate),
    createdAt: filledText(task.createdAt),
    updatedAt: filledText(task.updatedAt),
  };
}

/** Null when there is no such task; rejects when that cannot be told. */
async function fetchTask(path: string): Promise<CrewlineTask | null> {
  const response = await fetchWithTimeout(`/api/crewline/tasks/${path}`, { timeout: TIMEOUT_MS });
  // Only this status means that the task does not exist. Other failures throw, or a server in
  // trouble would look like a missing task.
  if (response.status === 404) return null;
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return parseTask(asFields(await response.json())?.data);
}

export const fetchTaskById = (id: string): Promise<CrewlineTask | null> => fetchTask(encodeURIComponent(id));

/**
 * A key of another form gives null without a request. The pattern also lets the key stand in the
 * path unescaped: "task-12" asks for `key/TASK-12`.
 */
export const fetchTaskByKey = async (key: string): Promise<CrewlineTask | null> =>
  TASK_KEY.test(key) ? fetchTask(`key/${key.toUpperCase()}`) : null;

/** Tasks by their key in capitals. */
export const TASKS_BY_KEY = sharedQuery("tasks by key", fetchTaskByKey, { freshMs: Number.POSITIVE_INFINITY });

/**
 * In capitals, "task-12" and "TASK-12" share one entry. Here null may also mean that the request
 * failed.
 */
export const lookupTaskByKey = (key: string): Promise<CrewlineTask | null> =>
  fetchShared(TASKS_BY_KEY, key.toUpperCase()).catch(() => null);
