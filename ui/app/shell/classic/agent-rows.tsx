/*
 * Lists the agents in two groups, the user's choice of agent being reported through onSelect.
 * Agents whose source is "app" stand under "Apps" and are shown in full; the others stand under
 * "Agents" and are folded to a fixed number until "Show more" is pressed. A locked agent gets a
 * row that asks for access instead of selecting it. Under the active agent, if it is not locked, a
 * line of facts gives its model, its tool counts and whether thinking is on.
 */
import { type AgentConfig, beginningOf, FieldNote, Icon, mergeClassNames, modelDisplayName } from "@core";
import { Bot, Brain, LayoutGrid, Lock, Plug, Wrench } from "lucide-react";
import { useState } from "react";
import { useAccessRequests } from "../../sidebar/agents/use-access-requests";
import { SectionHead } from "./section-head";

const MOST_AGENTS = 6;

/** The first agents, and always the selected one. */
function foldAgents(agents: readonly AgentConfig[], activeSlug: string | null): readonly AgentConfig[] {
  // A slice keeps the order of the list, so which agents stay visible depends on how the caller
  // sorted them.
  const shown = agents.slice(0, MOST_AGENTS);
  const active = agents.find(({ slug }) => slug === activeSlug);
  // The selected agent takes the last place instead of adding one. With eight agents and the
  // eighth selected, the rows are one to five and then eight, still six in all, so the number
  // beside "Show more" stays right. With the third selected, nothing changes.
  return !active || shown.includes(active) ? shown : [...shown.slice(0, -1), active];
}

interface AgentRowsProps {
  agents: readonly AgentConfig[];
  activeSlug: string | null;
  onSelect: (agent: AgentConfig) => void;
}

export function AgentRows({ agents, activeSlug, onSelect }: AgentRowsProps) {
  // Kept in memory only, so the list is folded again after a remount.
  const [unfolded, setUnfolded] = useState(false);
  const own = agents.filter(({ source }) => source !== "app");
  const apps = agents.filter(({ source }) => source === "app");
  // Eight agents give 2, which "Show more (2)" displays. With six or fewer it is zero or negative
  // and the row is left out.
  const hidden = own.length - MOST_AGENTS;
  // One set of requests serves all locked rows. It is looked up by slug to switch a row from
  // "Request access" to "Requested", and its error appears once, below the list.
  const access = useAccessRequests();

  return (
    <>
      <div className="side-group">
        <SectionHead label="Agents" count={own.length} />
        {(unfolded ? own : foldAgents(own, activeSlug)).map((agent) =>
          agent.locked ? (
            <button
              key={agent.id}
              type="button"
              className="row notmember"
              title="Restricted agent — click to request access"
              onClick={() => void access.request(agent.slug)}
            >
              <Icon icon={Lock} />
              <span className="name">{agent.name}</span>
              <span className="meta grow cut">
                {access.requested.has(agent.slug) ? "· Requested ✓" : "· Request access"}
              </span>
            </button>
          ) : (
            <AgentRow key={agent.id} agent={agent} active={agent.slug === activeSlug} onSelect={onSelect} />
          ),
        )}
        {access.error && <FieldNote error>{access.error}</FieldNote>}
        {hidden > 0 && (
          <div className="more-row meta">
            <button type="button" onClick={() => setUnfolded(!unfolded)}>
              {unfolded ? "Show less" : `Show more (${hidden})`}
            </button>
            {" · "}
            <a href="#/console/agents">{unfolded ? "Manage agents" : "Explore"}</a>
          </div>
        )}
      </div>
      {apps.length > 0 && (
        <div className="side-group">
          <SectionHead label="Apps" count={apps.length} />
          {apps.map((agent) => (
            <button
              key={agent.id}
              type="button"
              className={mergeClassNames("row", agent.slug === activeSlug && "open")}
              onClick={() => onSelect(agent)}
            >
              <Icon icon={LayoutGrid} />
              <span className="name">{agent.name}</span>
              <span className="meta grow cut">{beginningOf(agent.description ?? "")}</span>
            </button>
          ))}
        </div>
      )}
    </>
  );
}

interface AgentRowProps {
  agent: AgentConfig;
  active: boolean;
  onSelect: (agent: AgentConfig) => void;
}

/**
 * The facts are a sibling of the button, not inside it, so they are not part of what can be
 * clicked.
 */
function AgentRow({ agent, active, onSelect }: AgentRowProps) {
  // Missing counts become 0, and a count of 0 hides its icon altogether.
  const { name, description, model, toolCount = 0, mcpCount = 0, thinkingEnabled } = agent;
  return (
    <>
      <button
        type="button"
        className={mergeClassNames("row", active && "open")}
        aria-pressed={active}
        onClick={() => onSelect(agent)}
      >
        <Icon icon={Bot} />
        <span className="name">{name}</span>
        <span className="meta grow cut">{beginningOf(description ?? "")}</span>
      </button>
      {active && (
        <div className="facts">
          {model && <span>{modelDisplayName(model)}</span>}
          {toolCount > 0 && (
            <span title="Tools">
              <Icon icon={Wrench} size="sm" />
              {toolCount}
            </span>
          )}
          {mcpCount > 0 && (
            <span title="MCP servers">
              <Icon icon={Plug} size="sm" />
              {mcpCount}
            </span>
          )}
          {thinkingEnabled && (
            <span title="Thinking">
              <Icon icon={Brain} size="sm" label="Thinking" />
            </span>
          )}
        </div>
      )}
    </>
  );
}
