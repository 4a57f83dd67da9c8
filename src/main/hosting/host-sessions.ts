/*
 * Sums up, resets and sweeps the stored sessions of an agent, found through its state folder. Home
 * folder and clock are parameters with defaults, and failures to write or sweep become a result
 * instead of an exception.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import type { HostSessionSummary } from "../../shared/bridge";
import {
  claudeConfigDirOf,
  hostStateDir,
  readSessionList,
  resetRequestFileFor,
  sweepAgentSessions,
} from "../../shared/host-session-paths";
import { isRecord } from "../../shared/is-record";

/** What a hosted agent remembers, as counts and times. Its program owns the files; the desktop asks through one. */

function numberIn(value: unknown): number | null {
  // Number("") would be 0, so blank text is ruled out first. "12" gives 12, while "abc" and
  // Infinity give null.
  const isNumeral = typeof value === "number" || (typeof value === "string" && value.trim() !== "");
  return isNumeral && Number.isFinite(Number(value)) ? Number(value) : null;
}

export function sessionSummary(agentId: string, home = homedir(), now = Date.now()): HostSessionSummary {
  const entries = (readSessionList(hostStateDir(home, agentId)) ?? []).filter(isRecord);
  const used = entries.map(({ lastUsedAt }) => numberIn(lastUsedAt)).filter((time) => time !== null);
  // With last uses 1000 and "3000", turns 2 and "3", and now at 5000, the summary has 2 sessions,
  // 5 turns and 2000 ms idle.
  const turns = entries.reduce((sum, entry) => sum + (numberIn(entry.turns) ?? 0), 0);
  // Math.max of nothing is -Infinity, hence the null.
  const lastUsedAt = used.length > 0 ? Math.max(...used) : null;
  // A last use ahead of the clock counts as 0 idle, not as a negative time.
  const idleMs = lastUsedAt === null ? null : Math.max(0, now - lastUsedAt);
  return { sessions: used.length, turns, lastUsedAt, idleMs };
}

/** The agent's program forgets every session before its next turn. */
export function requestReset(agentId: string, home = homedir(), now = Date.now()): { ok: boolean } {
  const folder = hostStateDir(home, agentId);
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(resetRequestFileFor(folder), JSON.stringify({ all: true, at: now }), { mode: 0o600 });
    return { ok: true };
  } catch {
    return { ok: false };
  }
}

export function sweepSessions(agentId: string, home = homedir(), env = process.env): { ok: boolean; swept: number } {
  try {
    return { ok: true, swept: sweepAgentSessions(hostStateDir(home, agentId), claudeConfigDirOf(env, home)) };
  } catch {
    return { ok: false, swept: 0 };
  }
}
