import { log } from "../egress/log";

/** The only marks that a page may set. */
export const RENDERER_MARKS: readonly string[] = ["first-paint", "first-interactive"];

const ORDER = [
  "main-loaded",
  "app-ready",
  "db-ready",
  "window-created",
  "window-shown",
  "did-finish-load",
  "first-paint",
  "first-interactive",
  "phase2-start",
  "ws-ready",
  "phase2-done",
];

export interface BootMetrics {
  /** False when the name is no text or was marked before: the first time counts. */
  mark(name: unknown): boolean;
  markFromRenderer(name: unknown): boolean;
  snapshot(): Record<string, number>;
  summary(): string;
  flush(): boolean;
}

interface Clock {
  now(): number;
  /** When the operating system created the process, in epoch milliseconds. */
  processCreatedAt(): number | null;
  uptimeMs(): number;
}

const processClock: Clock = {
  now: Date.now,
  processCreatedAt: () => performance.timeOrigin,
  uptimeMs: () => process.uptime() * 1000,
};

/** Named times since the process was created. They are written as one log line and never leave the machine. */
export function createBootMetrics(clock: Clock = processClock, logger: Pick<typeof log, "info"> = log): BootMetrics {
  const marks = new Map<string, number>();
  const created = clock.processCreatedAt();
  const now = clock.now();
  const origin = created && created > 0 && created <= now ? created : now - Math.round(clock.uptimeMs());
  let flushed = false;

  const metrics: BootMetrics = {
    mark(name) {
      if (typeof name !== "string" || marks.has(name)) return false;
      marks.set(name, Math.max(0, Math.round(clock.now() - origin)));
      return true;
    },
    markFromRenderer: (name) => typeof name === "string" && RENDERER_MARKS.includes(name) && metrics.mark(name),
    snapshot: () => Object.fromEntries(marks),
    summary() {
      const reached = ORDER.filter((name) => marks.has(name));
      return ["[boot]", ...reached.map((name) => `${name}=${marks.get(name)}ms`)].join(" ");
    },
    flush() {
      if (flushed) return false;
      flushed = true;
      logger.info(metrics.summary());
      return true;
    },
  };
  return metrics;
}

let shared: BootMetrics | null = null;

export function getBootMetrics(): BootMetrics {
  shared ??= createBootMetrics();
  return shared;
}
