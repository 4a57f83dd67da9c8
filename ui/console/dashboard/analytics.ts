/*
 * Fetches the workspace's usage figures and checks them with zod before a page sees them. Each
 * fetcher pairs a path with a parser and passes the abort signal on. The overview must be an
 * object, or parsing throws; the two lists are lenient and skip rows that don't fit.
 */
import { requestAsAdmin } from "@core";
import { z } from "zod";

/**
 * A missing or mistyped figure becomes 0, so it can't reject the whole row.
 */
const count = z.number().catch(0);

const overview = z.object({
  agents: count,
  conversations: count,
  messages: count,
  feedback: count,
  avgLatencyMs: count,
  totalTokens: count,
  inputTokens: count,
  outputTokens: count,
});
/** How busy the workspace has been so far. */
export type AnalyticsOverview = z.infer<typeof overview>;

const dailyActivity = z.object({
  /** Year, month and day, joined by dashes. */
  date: z.string(),
  messages: count,
  totalTokens: count,
});
export type DailyActivity = z.infer<typeof dailyActivity>;

const agentActivity = z.object({
  id: z.string(),
  name: z.string(),
  model: z.string().catch(""),
  conversations: count,
  messages: count,
  totalTokens: count,
  avgLatencyMs: count,
});
export type AgentActivity = z.infer<typeof agentActivity>;

/** The rows of an answer that is a list, or holds one under `field`. */
const rowsIn =
  <T>(field: string, row: z.ZodType<T>) =>
  (answer: unknown): T[] => {
    // An array passes as it is; an object gives up what it holds under `field`. Anything else ends
    // as an empty list below.
    const list = z.union([z.array(z.unknown()), z.record(z.string(), z.unknown()).transform((held) => held[field])]);
    const rows = z.array(z.unknown()).safeParse(list.safeParse(answer).data).data ?? [];
    return rows.flatMap((entry) => row.safeParse(entry).data ?? []);
  };

const askFor =
  <T>(what: string, parse: (answer: unknown) => T) =>
  (_: unknown, signal: AbortSignal) =>
    requestAsAdmin(`/api/admin/analytics/${what}`, { signal, parse });

export const fetchOverview = askFor("overview", (answer) => overview.parse(answer));
export const fetchDailyActivity = askFor("daily?days=14", rowsIn("data", dailyActivity));
export const fetchAgentActivity = askFor("agents", rowsIn("agents", agentActivity));
