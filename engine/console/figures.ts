/*
 * Keeps one row of counts for each agent and day and sums them up for the dashboard. Whoever uses
 * an agent calls add, which raises the row of that day; the other methods only read, grouping the
 * same sums by day, by agent or not at all. Averages are worked out on reading, from the summed
 * latency and replies.
 */
import type { Store } from "../core/store";

/**
 * These names are put into the SQL as they are, so they have to be the columns of agent_days. The
 * type and the sums follow from this list.
 */
const columns = [
  "conversations",
  "messages",
  "replies",
  "tokens_input",
  "tokens_output",
  "latency_ms",
  "feedback",
] as const;
export type Counts = Record<(typeof columns)[number], number>;

/**
 * Over no rows sum gives NULL, which coalesce turns into 0.
 */
const sums = columns.map((name) => `coalesce(sum(${name}), 0) AS ${name}`).join(", ");

/**
 * The average goes by replies, not messages: 9500 ms over 7 replies gives 1357. Without replies it
 * is 0 and not a division by zero.
 */
const shown = (counts: Counts) => ({
  conversations: counts.conversations,
  messages: counts.messages,
  totalTokens: counts.tokens_input + counts.tokens_output,
  avgLatencyMs: counts.replies ? Math.round(counts.latency_ms / counts.replies) : 0,
});

/** How much each agent was used on each day (UTC). */
export class Figures {
  constructor(private readonly store: Store) {}

  add(agentId: string, counts: Partial<Counts>, day = new Date().toISOString().slice(0, 10)): void {
    const given = columns.filter((name) => counts[name]);
    // Without a column to raise, the statement below would end in a stray comma.
    if (!given.length) return;
    this.store.run(
      `INSERT INTO agent_days (day, agent_id, ${given.join(", ")}) VALUES (?, ?, ${given.map(() => "?").join(", ")})
       ON CONFLICT DO UPDATE SET ${given.map((name) => `${name} = ${name} + excluded.${name}`).join(", ")}`,
      day,
      agentId,
      ...given.map((name) => Math.round(counts[name] ?? 0)),
    );
  }

  overview() {
    const counts = this.store.get<Counts>(`SELECT ${sums} FROM agent_days`);
    if (!counts) throw new Error("a sum always has one row");
    return {
      ...shown(counts),
      feedback: counts.feedback,
      inputTokens: counts.tokens_input,
      outputTokens: counts.tokens_output,
    };
  }

  /** The last days up to today, oldest first, with those on which nothing happened. */
  daily(days: number) {
    const known = new Map(
      this.store
        .all<Counts & { day: string }>(
          `SELECT day, ${sums} FROM agent_days GROUP BY day ORDER BY day DESC LIMIT ?`,
          days,
        )
        .map((row) => [row.day, row]),
    );
    return Array.from({ length: days }, (_, index) => {
      // For 3 days, index 0 is the day before yesterday and index 2 is today.
      const date = new Date(Date.now() - (days - 1 - index) * 86_400_000).toISOString().slice(0, 10);
      const counts = known.get(date);
      return { date, messages: counts?.messages ?? 0, totalTokens: counts ? shown(counts).totalTokens : 0 };
    });
  }

  byAgent(): Map<string, ReturnType<typeof shown>> {
    const rows = this.store.all<Counts & { agent_id: string }>(
      `SELECT agent_id, ${sums} FROM agent_days GROUP BY agent_id`,
    );
    return new Map(rows.map((row) => [row.agent_id, shown(row)]));
  }

  lastDay(): Counts {
    const since = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10);
    const counts = this.store.get<Counts>(`SELECT ${sums} FROM agent_days WHERE day > ?`, since);
    if (!counts) throw new Error("a sum always has one row");
    return counts;
  }
}
