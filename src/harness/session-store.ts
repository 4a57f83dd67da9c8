import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, renameSync, writeFileSync } from "node:fs";
import {
  readSessionList,
  removeQuietly,
  resetRequestFileFor,
  sessionsFileFor,
  sha256,
  transcriptPathFor,
  UUID_RE,
} from "../shared/host-session-paths";
import { isRecord } from "../shared/is-record";
import type { HostedTurn } from "./host-loop";

const SESSION_IDLE_MS = 60 * 60_000;
const SESSION_MAX_TURNS = 40;
const SESSION_MAX_LIVE = 24;

/** A conversation that Claude Code remembers. It holds nothing of what was said. */
export interface HostSessionEntry {
  key: string;
  sessionId: string;
  /** A session that began with another system prompt is not gone on with. */
  promptHash: string;
  turns: number;
  createdAt: number;
  lastUsedAt: number;
}

export interface SessionPlan {
  key: string;
  sessionId: string;
  mode: "resume" | "new";
  promptHash: string;
  epoch: number;
}

export type TurnOutcome = "ok" | "failed" | "timeout";

interface SessionStoreOptions {
  stateDir: string;
  workspaceDir: string;
  claudeConfigDir: string;
  log(line: string): void;
  now?(): number;
}

/** The same channel with another thread is another conversation. */
export const conversationKey = ({ channelId, parentId }: Pick<HostedTurn, "channelId" | "parentId">): string | null =>
  channelId ? sha256(`${channelId}\0${parentId ?? ""}`).slice(0, 24) : null;

function isEntry(value: unknown): value is HostSessionEntry {
  if (!isRecord(value)) return false;
  const { key, sessionId, promptHash, turns, createdAt, lastUsedAt } = value;
  return (
    typeof key === "string" &&
    typeof sessionId === "string" &&
    UUID_RE.test(sessionId) &&
    typeof promptHash === "string" &&
    [turns, createdAt, lastUsedAt].every(Number.isFinite)
  );
}

/** Which of an agent's conversations go on where they left off. Its file outlives the program. */
export class SessionStore {
  private readonly entries = new Map<string, HostSessionEntry>();
  /** The session of each conversation that has a turn at work. */
  private readonly inFlight = new Map<string, string>();
  /** Each reset counts on; a turn that spans one leaves nothing behind. */
  private epoch = 0;
  private readonly now: () => number;

  constructor(private readonly options: SessionStoreOptions) {
    this.now = options.now ?? Date.now;
    for (const folder of [options.stateDir, options.workspaceDir]) mkdirSync(folder, { recursive: true, mode: 0o700 });
    for (const entry of readSessionList(options.stateDir) ?? [])
      if (isEntry(entry)) {
        const { key, sessionId, promptHash, turns, createdAt, lastUsedAt } = entry;
        this.entries.set(key, { key, sessionId, promptHash, turns, createdAt, lastUsedAt });
      }
  }

  size(): number {
    return this.entries.size;
  }

  /** Null when the turn has no conversation, or its conversation is busy: it then runs without a session. */
  begin(turn: Pick<HostedTurn, "channelId" | "parentId">, systemPrompt: string): SessionPlan | null {
    this.evictIdle();
    const key = conversationKey(turn);
    if (!key || this.inFlight.has(key)) return null;
    const promptHash = sha256(systemPrompt).slice(0, 16);
    const entry = this.entries.get(key);
    if (entry && entry.promptHash === promptHash && entry.turns < SESSION_MAX_TURNS)
      return this.take({ key, sessionId: entry.sessionId, mode: "resume", promptHash, epoch: this.epoch });
    if (entry) {
      this.drop(key);
      this.persist();
    }
    return this.take({ key, sessionId: randomUUID(), mode: "new", promptHash, epoch: this.epoch });
  }

  private take(plan: SessionPlan): SessionPlan {
    this.inFlight.set(plan.key, plan.sessionId);
    return plan;
  }

  /** For a session that Claude Code no longer knows. */
  restart(plan: SessionPlan): SessionPlan {
    this.drop(plan.key);
    return this.take({ ...plan, sessionId: randomUUID(), mode: "new" });
  }

  /** For a program that is ended in mid-turn: no list names a session that has only begun, so nobody else would find it. */
  abandon(): void {
    for (const [key, sessionId] of this.inFlight)
      if (this.entries.get(key)?.sessionId !== sessionId) this.dropTranscript(sessionId);
  }

  finish({ key, sessionId, promptHash, epoch }: SessionPlan, outcome: TurnOutcome): void {
    this.inFlight.delete(key);
    if (epoch !== this.epoch || outcome !== "ok") this.dropTranscript(sessionId);
    if (epoch !== this.epoch) return;
    if (outcome === "ok") this.remember({ key, sessionId, promptHash });
    else this.entries.delete(key);
    this.persist();
  }

  private remember({ key, sessionId, promptHash }: Pick<HostSessionEntry, "key" | "sessionId" | "promptHash">): void {
    const known = this.entries.get(key);
    const before = known?.sessionId === sessionId ? known : { turns: 0, createdAt: this.now() };
    const { turns, createdAt } = before;
    this.entries.set(key, { key, sessionId, promptHash, turns: turns + 1, createdAt, lastUsedAt: this.now() });
    while (this.entries.size > SESSION_MAX_LIVE) {
      const others = [...this.entries.values()].filter((entry) => entry.key !== key);
      this.drop(others.reduce((oldest, entry) => (entry.lastUsedAt < oldest.lastUsedAt ? entry : oldest)).key);
    }
  }

  evictIdle(): number {
    this.consumeResetRequest();
    const before = this.now() - SESSION_IDLE_MS;
    const idle = [...this.entries.values()].filter(
      ({ key, lastUsedAt }) => lastUsedAt < before && !this.inFlight.has(key),
    );
    for (const { key } of idle) this.drop(key);
    if (idle.length > 0) {
      this.persist();
      this.options.log(`sessions: evicted ${idle.length} idle session(s)`);
    }
    return idle.length;
  }

  /** The desktop asks for a new beginning by leaving a file. */
  private consumeResetRequest(): void {
    const request = resetRequestFileFor(this.options.stateDir);
    if (!existsSync(request)) return;
    removeQuietly(request);
    this.epoch += 1;
    const count = this.entries.size;
    for (const key of [...this.entries.keys()]) this.drop(key);
    if (count === 0) return;
    this.persist();
    this.options.log(`sessions: reset - ${count} session(s) dropped`);
  }

  private drop(key: string): void {
    const entry = this.entries.get(key);
    this.entries.delete(key);
    if (entry) this.dropTranscript(entry.sessionId);
  }

  private dropTranscript(sessionId: string): void {
    const { claudeConfigDir, workspaceDir } = this.options;
    if (UUID_RE.test(sessionId)) removeQuietly(transcriptPathFor(claudeConfigDir, workspaceDir, sessionId));
  }

  /** Whoever reads the file meanwhile sees the old one or the new one, whole. */
  private persist(): void {
    const file = sessionsFileFor(this.options.stateDir);
    const next = `${file}.${process.pid}.tmp`;
    try {
      writeFileSync(next, JSON.stringify({ v: 1, sessions: [...this.entries.values()] }), { mode: 0o600 });
      renameSync(next, file);
    } catch {
      this.options.log("sessions: could not persist the session map (continuing in memory)");
      removeQuietly(next);
    }
  }
}
