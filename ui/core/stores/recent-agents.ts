import { readStoredTexts, writeStoredJson } from "../session";

const RECENTS_KEY = "qor.recents.agent";
const MOST_RECENTS = 20;

/** The agent was opened just now. */
export function pushRecentAgent(slug: string): void {
  if (!slug) return;
  const others = readStoredTexts(RECENTS_KEY).filter((recent) => recent !== slug);
  writeStoredJson(RECENTS_KEY, [slug, ...others].slice(0, MOST_RECENTS));
}

/** The place of each agent in the list of the recent ones, 0 being the last that was opened. */
export const recentAgentRanks = (): Map<string, number> =>
  new Map(readStoredTexts(RECENTS_KEY).map((slug, rank) => [slug, rank]));
