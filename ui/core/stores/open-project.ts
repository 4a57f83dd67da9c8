import { recordOf, windowStore } from "../session";

/** A project that another screen asks the shell to open. */
export interface PendingProject {
  agentId: string;
  projectId: string;
  tab: "conversations" | "code";
}

const PENDING_KEY = "qor:pendingProject";
/** Detail: a `PendingProject`. */
export const OPEN_PROJECT_EVENT = "qor:open-project";

export const PROJECT_ID_PATTERN = /^[A-Za-z0-9_-]{1,128}$/;

const isProjectId = (value: unknown): value is string => typeof value === "string" && PROJECT_ID_PATTERN.test(value);

/** What the window's store or an event brings may come from anywhere. */
export function parsePendingProject(value: unknown): PendingProject | null {
  const { agentId, projectId, tab } = recordOf(value);
  if (!isProjectId(agentId) || !isProjectId(projectId)) return null;
  return tab === "conversations" || tab === "code" ? { agentId, projectId, tab } : null;
}

/** Opens a project in the shell, now or as soon as the shell is there. */
export function openProject(request: PendingProject): void {
  windowStore.set(PENDING_KEY, JSON.stringify(request));
  window.dispatchEvent(new CustomEvent(OPEN_PROJECT_EVENT, { detail: request }));
}

/** The project that waits to be opened, which only the first to ask gets. */
export function takePendingProject(): PendingProject | null {
  const stored = windowStore.get(PENDING_KEY);
  windowStore.set(PENDING_KEY, null);
  try {
    return parsePendingProject(JSON.parse(stored ?? "null"));
  } catch {
    return null;
  }
}
