import type { AgentActivity, DailyActivity } from "./analytics";

/** By how many percent the latest day's messages differ from those of the day before; null where nothing can be said. */
export function messageTrend(days: readonly DailyActivity[]): number | null {
  const [previous, last] = days.slice(-2);
  if (!previous || !last || previous.messages <= 0) return null;
  return Math.round(((last.messages - previous.messages) / previous.messages) * 100);
}

const LEAST_SHARE = 4;

/** How long an agent's bar is beside the busiest agent's, in percent. One that did nothing keeps a stub. */
export function messageShare({ messages }: AgentActivity, agents: readonly AgentActivity[]): number {
  const most = Math.max(1, ...agents.map((agent) => agent.messages));
  return Math.max(LEAST_SHARE, (messages / most) * 100);
}
