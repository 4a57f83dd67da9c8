import { type ComponentType, useMemo, useSyncExternalStore } from "react";
import { useCodeWorkspaceEnabled } from "../../../channels";

/** One Claude Code session in a project's folder. */
export interface CodeSessionEntry {
  key: string;
  projectId: string;
  rootId: string;
  title: string;
}

export interface CodeSessions {
  /** The newest first. Every change makes another list, and another set when the set changed. */
  list: () => readonly CodeSessionEntry[];
  /** Projects, and channels, that have a session which waits for the user. */
  needingYou: () => ReadonlySet<string>;
  subscribe: (listener: () => void) => () => void;
  add: (projectId: string, rootId: string) => CodeSessionEntry;
  /** Ends a session that still runs. */
  remove: (key: string) => void;
}

export interface CodeSessionRowProps {
  entry: CodeSessionEntry;
  active: boolean;
  onOpen: () => void;
  onRemove: () => void;
}

export interface CodeWorkspaceParts {
  sessions: CodeSessions;
  CodeSessionRow: ComponentType<CodeSessionRowProps>;
  CodeSessionPane: ComponentType<{ projectId: string; entry: CodeSessionEntry }>;
  CodeFilesPane: ComponentType<{ projectId: string }>;
  RepoChip: ComponentType<{ projectId: string }>;
}

/** Empty until the code workspace is loaded; it sets its own parts here, so that projects need not know it. */
export const codeWorkspaceSlot: { parts?: CodeWorkspaceParts } = {};

/** The code workspace's parts where it is there and switched on. */
export function useCodeWorkspace(): CodeWorkspaceParts | null {
  return useCodeWorkspaceEnabled() ? (codeWorkspaceSlot.parts ?? null) : null;
}

const NO_SESSIONS: readonly CodeSessionEntry[] = [];
const NOBODY: ReadonlySet<string> = new Set();

const subscribe = (listener: () => void) => codeWorkspaceSlot.parts?.sessions.subscribe(listener) ?? (() => undefined);

const useCodeSessions = () =>
  useSyncExternalStore(subscribe, () => codeWorkspaceSlot.parts?.sessions.list() ?? NO_SESSIONS);

export const useCodeSession = (key: string | null): CodeSessionEntry | undefined =>
  useCodeSessions().find((entry) => entry.key === key);

export function useProjectCodeSessions(projectId: string | null): readonly CodeSessionEntry[] {
  const sessions = useCodeSessions();
  return useMemo(() => sessions.filter((entry) => entry.projectId === projectId), [sessions, projectId]);
}

export const useProjectsNeedingYou = (): ReadonlySet<string> =>
  useSyncExternalStore(subscribe, () => codeWorkspaceSlot.parts?.sessions.needingYou() ?? NOBODY);
