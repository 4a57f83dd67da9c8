import type { AgentConfig } from "@core";

const MENTION = /@([\w-]+)/g;
const OPEN_MENTION = /@([\w-]*)$/;

/** The agents that a text names, each once. */
export function extractMentionSlugs(text: string, agents: readonly AgentConfig[]): string[] {
  const known = new Set(agents.map(({ slug }) => slug));
  const named = Array.from(text.matchAll(MENTION), ([, slug = ""]) => slug);
  return [...new Set(named)].filter((slug) => known.has(slug));
}

/** What stands between the "@" before the caret and the caret; null without one. */
export const openMention = (text: string, caret: number): string | null =>
  OPEN_MENTION.exec(text.slice(0, caret))?.[1] ?? null;

/** Puts a mention in the place of the one that is being typed, else at the caret. */
export function insertMention(text: string, caret: number, slug: string): { text: string; caret: number } {
  const before = text.slice(0, caret).replace(OPEN_MENTION, "");
  const gap = before.length === caret && /\S$/.test(before) ? " " : "";
  const written = `${before}${gap}@${slug} `;
  return { text: written + text.slice(caret).replace(/^ /, ""), caret: written.length };
}

const MAX_AGENTS = 8;

export function matchAgents(agents: readonly AgentConfig[], filter: string): AgentConfig[] {
  const wanted = filter.toLowerCase();
  return agents.filter((agent) => `${agent.name}\n${agent.slug}`.toLowerCase().includes(wanted)).slice(0, MAX_AGENTS);
}
