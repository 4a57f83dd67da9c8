import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";

/** The agent that plans missions; others do the tasks where they can. */
export const planner = "ossen-orchestrator";

/** What agents can do in missions, with who does it in the sample workspace. */
export const capabilities = [
  {
    capability: "research",
    label: "Research",
    agents: ["almanac", "scribe"],
    words: /station|reading|compare|find|list|know|why/i,
  },
  { capability: "firmware", label: "Firmware", agents: ["solder"], words: /firmware|install|build|patch|offset/i },
  {
    capability: "purchasing",
    label: "Purchasing",
    agents: ["porter", "stockroom"],
    words: /order|buy|price|supplier|stock/i,
  },
  {
    capability: "grower-contact",
    label: "Grower contact",
    agents: ["dispatch"],
    words: /\btell\b|\btext(ed|s)?\b|\bcall|warn|told/i,
  },
  { capability: "writing", label: "Writing", agents: ["scribe", "almanac"], words: /write|letter|guide|draft|summar/i },
] as const;

export const defaultCapability = "research";

/** What a task needs, by its own words. */
const capabilityFor = (text: string): string =>
  capabilities.toReversed().find(({ words }) => words.test(text))?.capability ?? defaultCapability;

const nameOf = (capability: string) => capabilities.find((known) => known.capability === capability);

/** Who can do it for this person: the first that is on and admits them, or anybody else who does. */
export function agentFor({ agents, access }: Engine, person: Person, capability: string): Agent | undefined {
  const usable = agents.usable().filter((agent) => agent.source !== "app" && access.admits(person, agent));
  const named = (nameOf(capability)?.agents ?? []).flatMap((slug) => usable.find((agent) => agent.slug === slug) ?? []);
  return named[0] ?? usable.find(({ slug }) => slug !== planner) ?? usable[0];
}

export interface PlannedTask {
  title: string;
  description?: string;
  acceptance_criteria: string[];
  capability: string;
  criterion?: string | null;
}

/** A task for each thing that has to hold in the end. */
export const planFor = (criteria: { id: string; text: string }[], runner: string | null): PlannedTask[] =>
  criteria.map(({ id, text }) => ({
    title: text.length > 120 ? `${text.slice(0, 119)}…` : text,
    acceptance_criteria: [text],
    capability: runner ?? capabilityFor(text),
    criterion: id,
  }));
