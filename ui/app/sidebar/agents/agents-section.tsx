/*
 * Lists the agents under a header that folds, with a search field as soon as there are more than
 * `SIDEBAR_AGENT_LIMIT` of them. `arrangeAgents` takes the pins, the ranks, the search text and
 * the expanded flag, and decides which rows show and whether the button for the rest does. A press
 * on a row opens the agent, or asks for access if the agent is locked. Pins and access requests go
 * by slug, while React tells the rows apart by id.
 */
import {
  type AgentConfig,
  canActAsAdmin,
  Icon,
  isAgentsListExpanded,
  openPlace,
  recentAgentRanks,
  SearchField,
  SIDEBAR_AGENT_LIMIT,
  setAgentsListExpanded,
  usePins,
} from "@core";
import { ChevronDown, ChevronUp } from "lucide-react";
import { useEffect, useState } from "react";
import { SidebarFailure } from "../rows/sidebar-failure";
import { SidebarSectionHeader } from "../rows/sidebar-section-header";
import { AgentRow } from "./agent-row";
import { arrangeAgents } from "./arrange-agents";
import { useAccessRequests } from "./use-access-requests";

export interface AgentsSectionProps {
  agents: readonly AgentConfig[];
  /** The agent whose chat is on screen. */
  activeSlug: string | null;
  /** It shows a conversation that has a row of its own. */
  isConversationOpen: boolean;
  /**
   * Not called for a locked agent: a press on that row sends a request for access instead.
   */
  onSelectAgent: (agent: AgentConfig) => void;
}

/** The agents to talk with. Those that were opened last are at hand, the others one press away. */
export function AgentsSection({ agents, activeSlug, isConversationOpen, onSelectAgent }: AgentsSectionProps) {
  const pins = usePins("agent");
  const { requested, request, error } = useAccessRequests();
  // The fold lives in this component alone and is open again after a new mount, unlike `expanded`,
  // which is also stored.
  const [isOpen, setOpen] = useState(true);
  // The function itself is passed, not its result, so React calls it for the first render only.
  const [expanded, setExpanded] = useState(isAgentsListExpanded);
  const [search, setSearch] = useState("");
  // Read once: a list in which the agent that is pressed goes to the top would be hard to use.
  const [ranks, setRanks] = useState(recentAgentRanks);

  const { shown, canExpand } = arrangeAgents({ agents, isPinned: pins.has, ranks, search, expanded });
  // No active agent counts as shown, so leaving a chat does not reorder the rows.
  const isActiveShown = activeSlug === null || shown.some(({ slug }) => slug === activeSlug);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only an agent that is opened makes room for itself
  useEffect(() => {
    // Ranks are read again only when an agent outside the list becomes active. With almanac and
    // scout shown, opening scout leaves the rows in place, but opening payroll fetches new ranks.
    // Typing a search that hides the active agent does nothing here, because the effect follows
    // `activeSlug` alone.
    if (!isActiveShown) setRanks(recentAgentRanks());
  }, [activeSlug]);

  // Sets the state for this screen and the stored choice for the next mount. Both must get the
  // same value, or the list would come back in the other form.
  const expand = () => {
    setExpanded(!expanded);
    setAgentsListExpanded(!expanded);
  };

  // The header and the button count all agents that were passed in, not the rows shown. The note
  // about no match needs more than spaces in the search field.
  return (
    <div className="side-group">
      <SidebarSectionHeader
        label="Agents"
        count={agents.length}
        open={isOpen}
        onToggle={() => setOpen(!isOpen)}
        onAdd={canActAsAdmin() ? () => openPlace({ kind: "page", path: "/console/agents/new-bot" }) : undefined}
        addTitle="Create a teammate"
        dataKey="agents"
      />
      {isOpen && (
        <>
          {agents.length > SIDEBAR_AGENT_LIMIT && (
            <SearchField
              className="side-search"
              label="Search agents"
              placeholder="Search agents…"
              value={search}
              onChange={setSearch}
            />
          )}
          {error && <SidebarFailure>{error}</SidebarFailure>}
          {shown.map((agent) => (
            <AgentRow
              key={agent.id}
              agent={agent}
              state={agent.slug !== activeSlug ? undefined : isConversationOpen ? "open" : "active"}
              pinned={pins.has(agent.slug)}
              requested={requested.has(agent.slug)}
              onSelect={() => (agent.locked ? void request(agent.slug) : onSelectAgent(agent))}
              onTogglePin={() => pins.toggle(agent.slug)}
            />
          ))}
          {shown.length === 0 && search.trim() && <p className="side-note">No agents match</p>}
          {canExpand && (
            <div className="side-more">
              <button
                type="button"
                className="more-row grow"
                aria-expanded={expanded}
                title={expanded ? "Show fewer agents" : "Show all agents"}
                onClick={expand}
              >
                {expanded ? "Show less" : `All agents (${agents.length})`}
                <Icon icon={expanded ? ChevronUp : ChevronDown} size="sm" />
              </button>
              <a className="link-btn" href="#/console/agents">
                Manage agents
              </a>
            </div>
          )}
        </>
      )}
    </div>
  );
}
