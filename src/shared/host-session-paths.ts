import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { isRecord } from "./is-record";
import type { Environment } from "./reserved-env-keys";

/**
 * Where the state of an agent lies that is hosted on this computer. The program that hosts it and the desktop share only
 * these files.
 */

/** Only an id of this form ever becomes part of a path. */
export const UUID_RE = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;

export const sha256 = (text: string): string => createHash("sha256").update(text, "utf8").digest("hex");

/** The folder name for an agent, whatever its id holds. */
export function agentKey(agentId: string | undefined): string {
  const id = agentId ?? "";
  return /^[A-Za-z0-9_-]{1,64}$/.test(id) ? id : `h-${sha256(id).slice(0, 32)}`;
}

export const hostStateDir = (home: string, agentId: string | undefined) =>
  join(home, ".qor-desktop", "host", agentKey(agentId));
export const workspaceDirFor = (stateDir: string) => join(stateDir, "workspace");
export const sessionsFileFor = (stateDir: string) => join(stateDir, "sessions.json");
export const resetRequestFileFor = (stateDir: string) => join(stateDir, "reset-request.json");

export const claudeConfigDirOf = (env: Environment, home: string) => env.CLAUDE_CONFIG_DIR || join(home, ".claude");

/** Where Claude Code keeps what was said in a session. */
export const transcriptPathFor = (claudeConfigDir: string, cwd: string, sessionId: string) =>
  join(claudeConfigDir, "projects", resolve(cwd).replace(/[^A-Za-z0-9]/g, "-"), `${sessionId}.jsonl`);

/** The remembered sessions as they stand in the file, unread; null when there is no such file. */
export function readSessionList(stateDir: string): unknown[] | null {
  try {
    const file: unknown = JSON.parse(readFileSync(sessionsFileFor(stateDir), "utf8"));
    return isRecord(file) && Array.isArray(file.sessions) ? file.sessions : [];
  } catch {
    return null;
  }
}

/** Forgets an agent's sessions with all that was said in them; gives how many there were. */
export function sweepAgentSessions(stateDir: string, claudeConfigDir: string): number {
  const sessions = readSessionList(stateDir);
  if (!sessions) return 0;
  let swept = 0;
  for (const session of sessions) {
    if (!isRecord(session) || typeof session.sessionId !== "string" || !UUID_RE.test(session.sessionId)) continue;
    if (removeQuietly(transcriptPathFor(claudeConfigDir, workspaceDirFor(stateDir), session.sessionId))) swept += 1;
  }
  removeQuietly(sessionsFileFor(stateDir));
  return swept;
}

/** False when something stands in the way; that it was not there is as good. */
export function removeQuietly(file: string): boolean {
  try {
    if (existsSync(file)) rmSync(file);
    return true;
  } catch {
    return false;
  }
}
