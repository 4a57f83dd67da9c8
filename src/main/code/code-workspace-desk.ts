import { randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import * as files from "node:fs/promises";
import path from "node:path";
import type { CodeAnswer } from "../../shared/bridge";
import type { Environment } from "../../shared/reserved-env-keys";
import { desktop, type MessageBoxOptions, type ShellWindow } from "../../shell";
import { spawnSanitized } from "../egress/egress";
import { log } from "../egress/log";
import { getSetting, setSetting, storedUserId } from "../store/local-store";
import type { PathRules } from "./code-workspace-paths";

export type CodeFailure = Extract<CodeAnswer, { ok: false }>;
export const refuse = <Code extends string>(code: Code) => ({ ok: false, code }) as const;

/** An id as pages may name one. */
export const ID_RE = /^[A-Za-z0-9_-]{1,128}$/;
export const isId = (value: unknown): value is string => typeof value === "string" && ID_RE.test(value);

export interface WideningQuestion extends Pick<MessageBoxOptions, "title" | "message" | "detail"> {
  confirmLabel: string;
}

/** Everything through which the code workspace reaches the outside. */
export interface WorkspaceDesk {
  /** `realpath` must be the one that also writes short Windows names out. */
  files: Pick<typeof files, "realpath" | "stat" | "lstat" | "readdir" | "open">;
  exists(path: string): boolean;
  platform: string;
  rules: PathRules;
  env: Environment;
  home(): string;
  userData(): string | undefined;
  randomId(): string;
  /** Null while nobody is signed in. */
  userId(): string | null;
  getSetting(key: string): string | null;
  setSetting(key: string, value: string): void;
  spawn: typeof spawnSanitized;
  /** Null when the user chose nothing. */
  pickFolder(window: ShellWindow | null): Promise<string | null>;
  /** Asked by the host itself, so that no page can give the answer; only `true` is a yes. */
  confirm(question: WideningQuestion, window: ShellWindow | null): Promise<unknown>;
}

export const hostDesk: WorkspaceDesk = {
  files,
  exists: existsSync,
  platform: process.platform,
  rules: path,
  env: process.env,
  home: () => desktop().app.folder("home"),
  userData: () => desktop().app.folder("userData"),
  randomId: () => randomBytes(12).toString("hex"),
  userId: storedUserId,
  getSetting,
  setSetting,
  spawn: spawnSanitized,
  pickFolder: (window) => desktop().showFolderDialog({ title: "Choose a project folder" }, window),
  async confirm({ confirmLabel, ...question }, window) {
    const buttons = [confirmLabel, "Cancel"];
    const box: MessageBoxOptions = { ...question, type: "warning", buttons, defaultId: 1, cancelId: 1 };
    return (await desktop().showMessageBox(box, window)) === 0;
  },
};

/** Names neither a path nor an id. */
export function logRefusal(operation: "root-pick" | "fs-list" | "fs-read", code: string): void {
  log.warn(`[code-workspace] ${operation} refused: ${code}`);
}
