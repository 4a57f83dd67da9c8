/*
 * Gathers what an agent is told about a channel: two configuration files as titled sections, and
 * the memory entries as one list. Either part is undefined when there is nothing to tell.
 */
import type { Channel } from "../channels/channels";
import type { Store } from "../core/store";
import { channelSettings, currentConfig } from "../tools/configuration";
import { hasExpired, memoryRecords } from "../tools/memory-routes";
import type { Briefing } from "./agent-mind";
import { longestGiven } from "./turn-limits";

const titled = (title: string, text = "") => (text.trim() ? `# ${title}\n\n${text.trim()}` : "");

/** What every agent is told that works in a channel. */
export function channelBriefing(store: Store, channel: Channel): Briefing {
  const wordsOf = (file: "CLAUDE.md" | "AGENT.md") => currentConfig(store, channel, file)?.content;
  const instructions = [titled("For all agents", wordsOf("CLAUDE.md")), titled("Roles", wordsOf("AGENT.md"))];
  let length = 0;
  const memory = memoryRecords(store)
    .list(channel.id)
    .filter((entry) => !hasExpired(entry))
    .sort((one, other) => other.importance - one.importance)
    .slice(0, channelSettings(store, channel.id).memory_max_entries)
    .map(({ key, content }) => `- ${key}: ${content}`.replace(/\s+/g, " "))
    .filter((line) => {
      // Lines that are dropped count too, so the first one that overshoots ends the list: with a
      // limit of 100, lines of 60, 50 and 10 leave just the 60. The sorting above makes sure that
      // the least important entries are the ones lost.
      length += line.length;
      return length <= longestGiven;
    });
  return {
    instructions: instructions.filter(Boolean).join("\n\n") || undefined,
    memory: memory.join("\n") || undefined,
  };
}
