import { API_BASE } from "./api-base";
import { bridge } from "./bridge";
import { fetchLong } from "./fetch-long";

/** The browser has so many connections to the engine for requests, and as many for pictures. */
const CONNECTIONS = 6;
const ANSWERED_AFTER_MS = 2_000;
let triedUntil = 0;

/**
 * After a silent line all of them may be dead without anybody being told, and hold whatever is asked next. Each gets a
 * question, and the browser ends those that don't answer.
 */
function tryConnections(): void {
  if (performance.now() < triedUntil) return;
  triedUntil = performance.now() + ANSWERED_AFTER_MS;
  for (const credentials of Array.from({ length: CONNECTIONS }, () => ["omit", "include"] as const).flat()) {
    const signal = AbortSignal.timeout(ANSWERED_AFTER_MS);
    const question = { method: "HEAD", mode: "no-cors", credentials, cache: "no-store", signal } as const;
    fetch(`${API_BASE}/api/health`, question).catch(() => undefined);
  }
}

const listeners = new Set<{ lookAgain: () => void }>();
let host: ReturnType<typeof bridge>;
let isBroken = false;

function tellBack(): void {
  // What is asked by others waits behind these.
  tryConnections();
  for (const { lookAgain } of [...listeners]) lookAgain();
}

function listen(): void {
  if (bridge() === host) return;
  host = bridge();
  isBroken = false;
  host?.onConnectionChange?.(({ connected }) => {
    const isBack = connected && isBroken;
    isBroken = !connected;
    if (isBack) tellBack();
  });
}

/**
 * Runs whenever the line to the engine stands again after a break. Channels repeat what was missed in them; what the
 * engine tells a person (who was let in where, whose task has changed) is said once, so whoever shows it looks again.
 */
export function onLineBack(lookAgain: () => void): () => void {
  listen();
  const listener = { lookAgain };
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Most answers have begun by then. */
const ASK_AGAIN_MS = 5_000;

/** A "no" takes some seconds. */
async function isEngineThere(): Promise<boolean> {
  const pause = new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
  const question = { method: "HEAD", signal: AbortSignal.timeout(ASK_AGAIN_MS) };
  const answer = await fetchLong(`${API_BASE}/api/health`, question).catch(() => null);
  // What stands between answers for an engine that is away.
  const isThere = answer !== null && answer.status < 500;
  if (!isThere) await pause;
  return isThere;
}

let isLooking = false;

/**
 * A channel's socket learns of a silent line up to a minute after it is back, and who is in no channel has none. So when
 * something stays without an answer, the engine is asked until it gives one.
 */
async function lookAfterLine(): Promise<void> {
  if (isLooking) return;
  isLooking = true;
  let wasSilent = false;
  while (!(await isEngineThere())) wasSilent = true;
  isLooking = false;
  if (wasSilent) tellBack();
}

/** Why something is asked: once more because nothing comes, or because the line stands again. */
export type Cause = "first" | "silence" | "line";

/** Gives an answer when all of it has come, and runs `onPiece` with each part. */
type Ask<Answer> = (signal: AbortSignal, cause: Cause, onPiece: () => void) => Promise<Answer>;

/**
 * Asks once more when nothing comes for some seconds, then for twice as long, and when the line stands again: a connection
 * may be dead without anybody being told. The first whole answer counts. Only for questions that change nothing.
 */
export function askUntilAnswered<Answer>(signal: AbortSignal, ask: Ask<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const over = new AbortController();
    let open = 0;
    let wait = ASK_AGAIN_MS;
    let timer: ReturnType<typeof setTimeout>;
    const watch = () => {
      clearTimeout(timer);
      if (over.signal.aborted) return;
      timer = setTimeout(() => {
        wait *= 2;
        attempt("silence");
        void lookAfterLine();
      }, wait);
    };
    const attempt = (cause: Cause) => {
      open++;
      watch();
      ask(AbortSignal.any([signal, over.signal]), cause, watch).then(
        (answer) => {
          end(() => resolve(answer));
          // Those on which nothing is asked are as dead as the first.
          if (cause !== "first") tryConnections();
        },
        (error) => {
          if (!signal.aborted && !over.signal.aborted) void lookAfterLine();
          if (--open === 0) end(() => reject(error));
        },
      );
    };
    const end = (settle: () => void) => {
      settle();
      clearTimeout(timer);
      stop();
      over.abort();
    };
    const stop = onLineBack(() => attempt("line"));
    attempt("first");
  });
}
