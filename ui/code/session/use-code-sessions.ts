/*
 * Lets React components follow the session list and a single session's controller through
 * useSyncExternalStore. React compares the snapshots by identity, so a getter has to return the
 * same value until something has really changed.
 */
import { useMemo, useSyncExternalStore } from "react";
import type { CodeSessionController } from "./session-controller";
import {
  type CodeSessionEntry,
  findCodeSession,
  listCodeSessions,
  projectsNeedingYou,
  subscribeToAllSessions,
  subscribeToCodeSessions,
} from "./session-list";
import { codeSessionStatusOf } from "./session-status";

export const useCodeSession = (key: string | null): CodeSessionEntry | undefined =>
  useSyncExternalStore(subscribeToCodeSessions, () => findCodeSession(key));

/** The sessions of a project or a channel, the newest first. */
export function useProjectCodeSessions(projectId: string | null): readonly CodeSessionEntry[] {
  const sessions = useSyncExternalStore(subscribeToCodeSessions, listCodeSessions);
  // The filter runs here and not in the snapshot: it builds a new array each time, which
  // useSyncExternalStore would take for a change on each render.
  return useMemo(() => sessions.filter((entry) => entry.projectId === projectId), [sessions, projectId]);
}

export const useCodeSessionState = (ctl: CodeSessionController) => useSyncExternalStore(ctl.subscribe, ctl.getState);

export const useCodeSessionStatus = (ctl: CodeSessionController) =>
  useSyncExternalStore(ctl.subscribe, () => codeSessionStatusOf(ctl.getState()));

export const useProjectsNeedingYou = (): ReadonlySet<string> =>
  useSyncExternalStore(subscribeToAllSessions, projectsNeedingYou);
