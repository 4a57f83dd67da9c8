import { onLineBack, pollWhileVisible } from "@core";
import { asFields, isText } from "../wire-values";

const INTERVAL_MS = 10_000;
const MAX_MS = 300_000;

/** Whether the last word in a conversation is the agent's. */
export function replyHasArrived(rows: readonly unknown[]): boolean {
  const last = rows.map(asFields).findLast((row) => row?.["role"] === "user" || row?.["role"] === "assistant");
  const content = last?.["content"];
  return last?.["role"] === "assistant" && isText(content) && content.trim() !== "";
}

export interface ReplyPollOptions {
  /** Gives null when nothing can be learned now. */
  fetchRows: () => Promise<unknown[] | null>;
  onArrived: (rows: unknown[]) => void;
  intervalMs?: number;
  maxMs?: number;
}

/** Looks for a reply that is made after its stream has ended. Gives the way to stop. */
export function createReplyPoller({
  fetchRows,
  onArrived,
  intervalMs = INTERVAL_MS,
  maxMs = MAX_MS,
}: ReplyPollOptions): () => void {
  const startedAt = Date.now();
  const leave = new AbortController();
  let checking = false;
  const check = async () => {
    if (checking || leave.signal.aborted) return;
    checking = true;
    // A window that was away for longer looks once more, and one without a connection when it has one.
    const isLast = Date.now() - startedAt >= maxMs;
    const rows = await fetchRows();
    checking = false;
    // A check that was on its way when the user went on must not take their new message away.
    if (leave.signal.aborted) return;
    const isThere = rows !== null && replyHasArrived(rows);
    if (isThere || (isLast && rows)) leave.abort();
    if (isThere) onArrived(rows);
  };
  const stop = pollWhileVisible(() => void check(), Math.min(intervalMs, INTERVAL_MS), document);
  leave.signal.addEventListener("abort", stop);
  leave.signal.addEventListener(
    "abort",
    onLineBack(() => void check()),
  );
  window.addEventListener("focus", () => void check(), { signal: leave.signal });
  void check();
  return () => leave.abort();
}
