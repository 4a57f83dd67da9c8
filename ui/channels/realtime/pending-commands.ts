import type { ChannelCommand } from "@shared/bridge";

/** A stop that comes late would stop the agent's next turn. */
const STOP_LIFETIME_MS = 15_000;

export interface PendingCommandOptions {
  ttlMs?: number;
  max?: number;
  now?: () => number;
}

/** Keyed commands that the engine has not acknowledged, to be sent again after a reconnect. */
export interface PendingCommandStore {
  add(key: string, frame: ChannelCommand): void;
  /** True when the key was waiting. */
  settle(key: unknown): boolean;
  /** What is still worth sending, in the order of sending. It stays until it is settled. */
  due(): ChannelCommand[];
  clear(): void;
  size(): number;
}

export function createPendingCommandStore({
  ttlMs = 120_000,
  max = 50,
  now = Date.now,
}: PendingCommandOptions = {}): PendingCommandStore {
  const waiting = new Map<string, { frame: ChannelCommand; at: number }>();
  const lifetimeOf = (frame: ChannelCommand) =>
    frame.type === "agent_stop" ? Math.min(ttlMs, STOP_LIFETIME_MS) : ttlMs;

  return {
    add(key, frame) {
      waiting.set(key, { frame, at: now() });
      for (const oldest of waiting.keys()) {
        if (waiting.size <= max) break;
        waiting.delete(oldest);
      }
    },
    settle: (key) => typeof key === "string" && waiting.delete(key),
    due() {
      for (const [key, { frame, at }] of waiting) {
        if (now() - at > lifetimeOf(frame)) waiting.delete(key);
      }
      return Array.from(waiting.values(), ({ frame }) => frame);
    },
    clear: () => waiting.clear(),
    size: () => waiting.size,
  };
}
