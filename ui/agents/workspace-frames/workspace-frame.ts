import { listOf, stripControlChars } from "@core";
import { FileCode, Folder, Globe, type LucideIcon, Terminal } from "lucide-react";
import type { Fields } from "../wire-values";

export type WorkspaceFrameKind = "browser" | "terminal" | "editor" | "files";

export type WorkspaceFrameStatus = "running" | "complete" | "error";

export interface WorkspaceDiff {
  created: string[];
  modified: string[];
  deleted: string[];
}

/** One step of the orchestrator's work, as its computer shows it. */
export interface WorkspaceFrame {
  id: string;
  kind: WorkspaceFrameKind;
  toolName: string;
  label: string;
  url?: string;
  file?: string;
  content: string;
  argsPreview?: string;
  /** Of "files" only. */
  diff?: WorkspaceDiff;
  status: WorkspaceFrameStatus;
  ts: number;
}

export const WORKSPACE_FRAME_LABELS: Record<WorkspaceFrameKind, string> = {
  browser: "Browser",
  terminal: "Tools",
  editor: "Editor",
  files: "Project files",
};

export const WORKSPACE_FRAME_ICONS: Record<WorkspaceFrameKind, LucideIcon> = {
  browser: Globe,
  terminal: Terminal,
  editor: FileCode,
  files: Folder,
};

const pathsOf = (value: unknown): string[] => listOf(value).map(stripControlChars);

/** What a part says was changed; null when that is nothing. */
export function workspaceDiffOf({ created, modified, deleted }: Fields): WorkspaceDiff | null {
  const diff = { created: pathsOf(created), modified: pathsOf(modified), deleted: pathsOf(deleted) };
  return Object.values(diff).some((paths) => paths.length > 0) ? diff : null;
}

export interface WorkspaceChange {
  path: string;
  how: keyof WorkspaceDiff;
}

/** All changes in the order in which they are listed. */
export const changesIn = (diff: WorkspaceDiff): WorkspaceChange[] =>
  (["created", "modified", "deleted"] as const).flatMap((how) => diff[how].map((path) => ({ path, how })));
