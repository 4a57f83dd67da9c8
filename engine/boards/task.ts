export type TaskStatus = "todo" | "in_progress" | "blocked" | "review" | "done" | "cancelled" | (string & {});

export interface Column {
  id: string;
  name: string;
  position: number;
  color?: string;
  wipLimit?: number;
  mapsToStatus: TaskStatus;
}

export interface Board {
  id: string;
  name: string;
  columns: Column[];
}

export interface ReviewRequest {
  reviewerAgentId: string;
  requestedBy: string;
  requestedAt: string;
  note?: string;
}

export const longestTitle = 300;
/** Of a description in a list. */
export const longestListed = 500;
export const longestDescription = 100_000;
/** In letters, of all labels together: each list of tasks carries them. */
const longestLabels = 500;
export const fitAsLabels = (labels: string[]): boolean => labels.join("").length <= longestLabels;

export interface Task {
  id: string;
  taskKey: string;
  title: string;
  description: string;
  status: TaskStatus;
  priority: "low" | "medium" | "high" | "urgent" | null;
  /** A person's or an agent's id: everybody is a member of the boards. */
  assignedAgentId: string | null;
  ownerId: string | null;
  boardId: string | null;
  columnId: string | null;
  labels: string[];
  storyPoints: number | null;
  dueDate: string | null;
  createdBy: string | null;
  createdAt: string;
  updatedAt: string;
  /** The mission that it belongs to. */
  missionId?: string;
  /** Whom the task was given to for a review. */
  provenance?: { reviewRequest?: ReviewRequest };
  prLinks?: { url: string; state: string; branch: string; repo: string; prNumber: number }[];
}

export interface Comment {
  id: string;
  taskId: string;
  authorId: string | null;
  authorName: string;
  authorType: "human" | "agent" | "system";
  content: string;
  createdAt: string;
  isEdited: boolean;
  parentId: string | null;
}

export interface HistoryEvent {
  id: string;
  kind: string;
  reason?: string;
  createdBy: string;
  createdAt: string;
}

export interface Notification {
  id: string;
  type: string;
  title: string;
  message: string;
  taskId: string;
  isRead: boolean;
  createdAt: string;
  /** `commentId`: its words stand in the comment, so that none outlive it. */
  metadata: { to?: string; commentId?: string };
}

export const isClosed = (status: TaskStatus): boolean => status === "done" || status === "cancelled";

/** A task's column and status go together: whichever changed leads. */
export function placeTask(task: Task, changed: { status?: string; columnId?: string | null }, columns: Column[]): Task {
  const column = columns.find(({ id }) => id === changed.columnId);
  if (column) return { ...task, columnId: column.id, status: column.mapsToStatus };
  const status = changed.status ?? task.status;
  const current = columns.find(({ id }) => id === task.columnId);
  if (current?.mapsToStatus === status) return { ...task, status };
  return { ...task, status, columnId: columns.find(({ mapsToStatus }) => mapsToStatus === status)?.id ?? null };
}
