export const DEFAULTS = Object.freeze({ baseMs: 1000, capMs: 30_000, minMs: 250 });
export const RETRY_AFTER_MAX_MS = 300_000;
export const RETRY_AFTER_SPREAD_MS = 2000;

const MAX_DOUBLINGS = 30;

export interface JitterOptions {
  /** The longest wait before the first retry; it doubles with each further one. */
  baseMs?: number | null;
  capMs?: number | null;
  minMs?: number | null;
  /** Uniform in [0, 1). */
  random?: (() => number) | null;
}

export interface ReconnectOptions extends JitterOptions {
  /** The least wait that the server asked for. */
  retryAfterMs?: number | null;
  /** What is added to that at most, so that not all clients come back at once. */
  spreadMs?: number | null;
}

/** Anywhere between the least wait and a ceiling that doubles: clients that lost a server together return one by one. */
export function fullJitterDelay(attempt: number, options: JitterOptions = {}): number {
  const capMs = options.capMs ?? DEFAULTS.capMs;
  const minMs = Math.min(options.minMs ?? DEFAULTS.minMs, capMs);
  const doublings = Math.min(Math.max(Number(attempt) || 0, 0), MAX_DOUBLINGS);
  const ceiling = Math.max(minMs, Math.min(capMs, (options.baseMs ?? DEFAULTS.baseMs) * 2 ** doublings));
  return Math.floor(minMs + draw(options) * (ceiling - minMs));
}

/** How long to wait before the next attempt; `attempt` is 0 for the first one after a healthy connection. */
export function reconnectDelay(attempt: number, options: ReconnectOptions = {}): number {
  const { retryAfterMs } = options;
  if (typeof retryAfterMs !== "number" || !(retryAfterMs >= 0)) return fullJitterDelay(attempt, options);
  return Math.round(retryAfterMs + draw(options) * (options.spreadMs ?? RETRY_AFTER_SPREAD_MS));
}

/** The value of a Retry-After header, in seconds or as a date, as milliseconds from now. */
export function parseRetryAfter(value: unknown, now = Date.now()): number | null {
  const text = String(value ?? "").trim();
  if (!text) return null;
  const ms = /^\d+(\.\d+)?$/.test(text) ? Math.round(Number(text) * 1000) : Date.parse(text) - now;
  return Number.isNaN(ms) ? null : Math.min(Math.max(ms, 0), RETRY_AFTER_MAX_MS);
}

interface WithHeaders {
  headers?: { get?(name: string): unknown } | null;
}

export function retryAfterFromResponse(response: WithHeaders | null | undefined, now?: number): number | null {
  try {
    return parseRetryAfter(response?.headers?.get?.("retry-after"), now);
  } catch {
    return null;
  }
}

export interface Limiter {
  /** Starts the task when its turn comes, and settles as it does. */
  run<T>(task: () => T | Promise<T>): Promise<T>;
  readonly active: number;
  readonly pending: number;
}

/** Lets so many tasks run at a time, in the order in which they came. */
export function createLimiter(limit: number): Limiter {
  const most = Math.max(Math.trunc(Number(limit)) || 1, 1);
  const waiting: (() => Promise<void>)[] = [];
  let active = 0;

  function startNext(): void {
    const start = active < most ? waiting.shift() : undefined;
    if (!start) return;
    active++;
    void start().finally(() => {
      active--;
      startNext();
    });
  }

  return {
    run(task) {
      return new Promise((resolve, reject) => {
        waiting.push(() => Promise.resolve().then(task).then(resolve, reject));
        startNext();
      });
    },
    get active() {
      return active;
    },
    get pending() {
      return waiting.length;
    },
  };
}

function draw({ random }: JitterOptions): number {
  return (random ?? Math.random)();
}
