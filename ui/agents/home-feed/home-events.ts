/*
 * Fetches the events of an agent's home conversation and turns them into typed values, oldest
 * first. The fetch bounds the limit, asks, and hands the JSON to the list parser, which checks
 * each event against the conversation named in the same answer. Null stands for a failed request
 * or an unusable answer, while an agent without a home conversation gives a result with no events.
 * Two small helpers tell whether a run still waits and where a run can be opened.
 */
import {
  fetchWithTimeout,
  isValidRunId,
  parseEngineTime,
  placeAddress,
  rememberHomeConversation,
  safePath,
  userHeaders,
} from "@core";
import { asFields, isText } from "../wire-values";
import { type DutyReport, onlyFirstOfId, parseDutyReport } from "./duty-report";
import { cleanReportText, parseReportTimestamp } from "./report-text";

interface EventBase {
  id: string;
  createdAt: string;
  /**
   * `createdAt` as a number, kept for sorting.
   */
  ts: number;
}

export interface SchedulerRunEvent extends EventBase {
  kind: "scheduler_run";
  taskId: string | null;
  status: "waiting" | "succeeded" | "failed";
  trigger: "manual" | "schedule";
  traceId: string | null;
  summary: string | null;
  error: string | null;
}

/** What the engine writes into an agent's home conversation beside the messages. */
export type HomeConversationEvent =
  | (EventBase & { kind: "episode_boundary" })
  | SchedulerRunEvent
  | (EventBase & { kind: "duty_report"; report: DutyReport });

export interface HomeConversationEvents {
  /** Null when the agent has no home conversation yet. */
  conversationId: string | null;
  /** Oldest first. */
  events: HomeConversationEvent[];
}

const CONVERSATION_ID = /^[A-Za-z0-9_-]{1,64}$/;
const EVENT_ID = /^[A-Za-z0-9_-]{1,80}$/;
const STATUSES = ["waiting", "succeeded", "failed"] as const;
const EVENTS_READ = 50;
const DEFAULT_LIMIT = 10;
const LIMIT_MAX = 200;

export function parseHomeConversationEvent(value: unknown, conversationId: string): HomeConversationEvent | null {
  const fields = asFields(value) ?? {};
  const { id, kind, task_id: taskId, trace_id: traceId } = fields;
  const createdAt = parseReportTimestamp(fields["created_at"]);
  const ts = parseEngineTime(createdAt);
  // `ts` is compared with null because 0 is a number like any other and would fail a plain truth
  // test.
  if (!isText(id) || !EVENT_ID.test(id) || !createdAt || ts === null) return null;
  // An event that names another conversation is dropped, even inside this one's answer.
  if (fields["conversation_id"] !== conversationId) return null;
  const base = { id, createdAt, ts };
  if (kind === "episode_boundary") {
    return isText(fields["episode_id"]) && fields["episode_id"] ? { ...base, kind } : null;
  }
  if (kind === "duty_report") {
    // The report's fields lie on the event itself, not in a nested object, so the whole event is
    // parsed as the report.
    const report = parseDutyReport(fields);
    return report && { ...base, kind, report };
  }
  const status = STATUSES.find((known) => known === fields["status"]);
  if (kind !== "scheduler_run" || !status) return null;
  const failed = status === "failed";
  // An ill-formed task or trace id becomes null and the event stays. Any trigger other than
  // exactly "manual" counts as "schedule".
  return {
    ...base,
    kind,
    status,
    taskId: isText(taskId) && CONVERSATION_ID.test(taskId) ? taskId : null,
    trigger: fields["trigger"] === "manual" ? "manual" : "schedule",
    traceId: isValidRunId(traceId) ? traceId : null,
    summary: failed ? null : cleanReportText(fields["summary"], 280),
    error: failed ? cleanReportText(fields["error"], 280) : null,
  };
}

/** Null when the answer is none. */
export function parseHomeConversationEvents(answer: unknown, count = EVENTS_READ): HomeConversationEvents | null {
  const { conversation_id: conversationId, events } = asFields(answer) ?? {};
  // Only an explicit null means that there is no conversation yet; a missing id falls through to
  // the next check and makes the answer unusable.
  if (conversationId === null) return { conversationId, events: [] };
  if (!isText(conversationId) || !CONVERSATION_ID.test(conversationId) || !Array.isArray(events)) return null;
  // Cut before parsing, so refused events count towards `count`. Later, the reversal puts events
  // of the same moment oldest first, and the stable sort by `ts` keeps them so.
  const valid = events.slice(0, count).flatMap((event) => parseHomeConversationEvent(event, conversationId) ?? []);
  // The engine tells the newest first, also of those that came in the same moment.
  return {
    conversationId,
    events: onlyFirstOfId(valid)
      .toReversed()
      .toSorted((one, other) => one.ts - other.ts),
  };
}

export type Fetcher = typeof fetchWithTimeout;

export async function fetchHomeConversationEvents(
  agentSlug: string,
  limit = DEFAULT_LIMIT,
  fetcher: Fetcher = fetchWithTimeout,
): Promise<HomeConversationEvents | null> {
  // NaN, 0 and 0.5 all floor to a falsy value and become 10; -5 becomes 1 and 500 becomes 200.
  const wanted = Math.min(LIMIT_MAX, Math.max(1, Math.floor(limit) || DEFAULT_LIMIT));
  const url = safePath`/api/user/agents/${agentSlug}/home-conversation/events?limit=${wanted}`;
  try {
    const response = await fetcher(url, { headers: userHeaders() });
    if (!response.ok) return null;
    // Up to 50 events are read even when fewer were asked for; a limit of 120 raises that to 120.
    const answer = parseHomeConversationEvents(await response.json(), Math.max(EVENTS_READ, wanted));
    if (answer?.conversationId) rememberHomeConversation(agentSlug, answer.conversationId);
    return answer;
  } catch {
    return null;
  }
}

export const hasWaitingSchedulerRun = (events: readonly HomeConversationEvent[]): boolean =>
  events.some((event) => event.kind === "scheduler_run" && event.status === "waiting");

/**
 * Without a trace id there is nothing to address, and an empty address also becomes null, so
 * callers need to test for null only.
 */
export const routeForRunEvent = ({ traceId }: Pick<SchedulerRunEvent, "traceId">, isAdmin: boolean): string | null =>
  (traceId && placeAddress({ kind: "run", id: traceId }, isAdmin)) || null;
