import type { Engine } from "../engine";

/** Conversations, messages, millions of tokens and milliseconds for a reply, of the whole spring. */
const agents: Record<string, [number, number, number, number]> = {
  almanac: [412, 6218, 18.9, 2140],
  dispatch: [287, 4105, 7.4, 980],
  "ossen-orchestrator": [231, 3360, 9.1, 1610],
  ledger: [148, 2274, 2.2, 720],
  stockroom: [96, 1180, 1.8, 1040],
  solder: [74, 893, 1.1, 1840],
  porter: [22, 241, 2, 2380],
  scribe: [14, 131, 0.1, 1120],
};

/** How busy the last days were, today included, in thousandths of the whole. Frost nights make more work than Sundays. */
const lastDays = [3, 1, 1, 2, 12, 13, 14, 11, 3, 6, 16, 14, 13, 17];

/** Two weeks of figures, and what came before them as one day. */
export function fillFigures({ agents: known, figures, store }: Engine, now: number): void {
  if (store.get("SELECT 1 FROM agent_days LIMIT 1")) return;
  const dayBefore = (days: number) => new Date(now - days * 86_400_000).toISOString().slice(0, 10);
  const before = 1000 - lastDays.reduce((sum, share) => sum + share, 0);
  for (const [slug, [conversations, messages, tokens, latency]] of Object.entries(agents)) {
    const agent = known.find(slug);
    if (!agent) continue;
    for (const [index, share] of [before, ...lastDays].entries()) {
      const part = share / 1000;
      const replies = Math.round((messages * part) / 2);
      figures.add(
        agent.id,
        {
          conversations: conversations * part,
          messages: replies * 2,
          replies,
          tokens_input: tokens * 900_000 * part,
          tokens_output: tokens * 100_000 * part,
          latency_ms: replies * latency,
          feedback: (messages / 192) * part,
        },
        dayBefore(lastDays.length - index),
      );
    }
  }
}
