import { type AgentConfig, SIDEBAR_AGENT_LIMIT } from "@core";

/** The agent that always heads the list. */
const LEAD = "brevin";

export interface AgentArrangement {
  agents: readonly AgentConfig[];
  isPinned: (slug: string) => boolean;
  /** 0 for the agent that was opened last. */
  ranks: ReadonlyMap<string, number>;
  search: string;
  expanded: boolean;
}

export interface ArrangedAgents {
  shown: readonly AgentConfig[];
  /** There are more than the folded list shows. */
  canExpand: boolean;
}

const isLead = ({ slug, name }: AgentConfig) => slug === LEAD || name.trim().toLowerCase() === LEAD;

/** The agents to show, in order: the lead, the pinned ones, and as many others as there is room for. */
export function arrangeAgents({ agents, isPinned, ranks, search, expanded }: AgentArrangement): ArrangedAgents {
  const lead = agents.find(isLead);
  const others = agents.filter((agent) => agent !== lead);
  const first = [...(lead ? [lead] : []), ...others.filter(({ slug }) => isPinned(slug))];
  const rest = others.filter(({ slug }) => !isPinned(slug));

  const wanted = search.trim().toLowerCase();
  if (wanted) {
    const matches = ({ name, slug, description = "" }: AgentConfig) =>
      [name, slug, description].some((text) => text.toLowerCase().includes(wanted));
    return { shown: [...first, ...rest].filter(matches), canExpand: false };
  }

  const room = Math.max(0, SIDEBAR_AGENT_LIMIT - first.length);
  const canExpand = rest.length > room;
  if (expanded) return { shown: [...first, ...rest], canExpand };
  const rankOf = ({ slug }: AgentConfig) => ranks.get(slug) ?? ranks.size;
  const recent = rest.toSorted((one, other) => rankOf(one) - rankOf(other));
  return { shown: [...first, ...recent.slice(0, room)], canExpand };
}
