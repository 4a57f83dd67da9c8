import { getUserData } from "@core";
import {
  type CrewlineTask,
  type OlderTasks,
  parseCrewlineAgent,
  parseCrewlineComment,
  parseCrewlineHistoryEvent,
  parseCrewlineTask,
  parseOlderTasks,
} from "../records";
import { parseCrewlineWorkload, parseMyCrewlineWork } from "../records/work";
import { crewlineFetch, refusedWith, unwrapCrewlineList } from "../transport";
import { watchCrewlineTask } from "../watch/watched-tasks";
import { isCrewlineTaskKey } from "../words/task-ids";
import { askList, askOne, at, tell, tellFor } from "./ask";

export const TASK_PRIORITIES = ["low", "medium", "high", "urgent"] as const;
export type TaskPriority = (typeof TASK_PRIORITIES)[number];

/** What the boards store. Null clears a field; an absent one stays as it is. */
export interface TaskFields {
  title?: string;
  description?: string;
  status?: string;
  priority?: TaskPriority;
  storyPoints?: number;
  dueDate?: string | null;
  assignedAgentId?: string | null;
  ownerId?: string | null;
  boardId?: string;
  columnId?: string | null;
  /** The texts that the user has seen there: what somebody has written since is not replaced unseen. */
  before?: { title?: string; description?: string };
  /** Set to open a task again that was done or cancelled. */
  reopen?: boolean;
}

export interface CrewlineTaskList {
  tasks: CrewlineTask[];
  older: OlderTasks[];
}

async function askTasks(path: string, closed?: number): Promise<CrewlineTaskList> {
  const answer = await crewlineFetch(closed ? `${path}?closed=${closed}` : path);
  return { tasks: unwrapCrewlineList(answer).map(parseCrewlineTask), older: parseOlderTasks(answer) };
}

/**
 * The tasks of a board; those of the workspace where the service knows no such board. Of the closed ones of each column it
 * may list the newest only, unless it is asked for so many.
 */
export async function listCrewlineTasks(boardId?: string, closed?: number) {
  const all = () => askTasks("/tasks", closed);
  if (!boardId) return all();
  try {
    return await askTasks(at`/boards/${boardId}/tasks`, closed);
  } catch (error) {
    if (refusedWith(error, 404)) return all();
    throw error;
  }
}

export const getCrewlineTask = (taskId: string) => askOne(at`/tasks/${taskId}`, parseCrewlineTask);

/** Null when there is no such task. */
export async function getCrewlineTaskByKey(key: string) {
  if (!isCrewlineTaskKey(key)) return null;
  try {
    return await askOne(at`/tasks/key/${key.toUpperCase()}`, parseCrewlineTask);
  } catch (error) {
    if (refusedWith(error, 404)) return null;
    throw error;
  }
}

async function sendTask(method: "POST" | "PUT", path: string, fields: TaskFields) {
  const task = await tellFor(method, path, fields, parseCrewlineTask);
  // Whoever gives a task to an agent wants to hear of its answer.
  if (fields.assignedAgentId) watchCrewlineTask({ ...task, taskKey: task.key }, { arm: true });
  return task;
}

export const createCrewlineTask = (fields: TaskFields & { title: string }) => sendTask("POST", "/tasks", fields);

export const updateCrewlineTask = (taskId: string, fields: TaskFields) => sendTask("PUT", at`/tasks/${taskId}`, fields);

export async function setCrewlineTaskStatus(taskId: string, status: string, { reopen = false } = {}): Promise<void> {
  await updateCrewlineTask(taskId, { status, reopen: reopen || undefined });
}

export const listCrewlineTaskHistory = (taskId: string, limit = 25) =>
  askList(at`/tasks/${taskId}/history?limit=${limit}`, parseCrewlineHistoryEvent);

export async function listCrewlineTaskComments(taskId: string) {
  const comments = await askList(at`/comments/task/${taskId}`, parseCrewlineComment);
  const time = (text = "") => text;
  return comments.toSorted((one, other) =>
    time(one.createdAt) < time(other.createdAt) ? -1 : time(one.createdAt) > time(other.createdAt) ? 1 : 0,
  );
}

export function postCrewlineComment(taskId: string, content: string, { parentId }: { parentId?: string } = {}) {
  const user = getUserData();
  const author = { authorName: user?.name || user?.email || undefined, authorId: user?.id || undefined };
  const comment = { content, ...author, parentId, authorType: "human" };
  return tellFor("POST", at`/comments/task/${taskId}`, comment, parseCrewlineComment);
}

export const editCrewlineComment = (commentId: string, content: string) =>
  tellFor("PUT", at`/comments/${commentId}`, { content }, parseCrewlineComment);

export const deleteCrewlineComment = (commentId: string) => tell("DELETE", at`/comments/${commentId}`);

export const listCrewlineAgents = () => askList("/agents", parseCrewlineAgent);

/** The days are cut at the user's own midnight: the offset is in minutes east of UTC. */
export async function getMyCrewlineWork(tzOffsetMinutes = -new Date().getTimezoneOffset()) {
  const query = Number.isFinite(tzOffsetMinutes) ? `?tzOffsetMinutes=${tzOffsetMinutes}` : "";
  return parseMyCrewlineWork(await crewlineFetch(`/me/work${query}`));
}

export interface WorkloadFilters {
  startDate?: string;
  endDate?: string;
  includeOffline?: boolean;
  agentSearch?: string;
  taskStatus?: string;
  priority?: string;
  limitAgents?: number;
  limitTasks?: number;
}

export async function getCrewlineWorkload(filters: WorkloadFilters = {}) {
  const { startDate, endDate, includeOffline, agentSearch, taskStatus, priority, limitAgents, limitTasks } = filters;
  const wanted = { startDate, endDate, includeOffline, agentSearch, taskStatus, priority, limitAgents, limitTasks };
  const query = new URLSearchParams(
    Object.entries(wanted).flatMap(([name, value]) =>
      value === undefined || value === "" ? [] : [[name, String(value)]],
    ),
  ).toString();
  return parseCrewlineWorkload(await crewlineFetch(`/workload/overview${query && `?${query}`}`));
}
