/*
 * Shows what an agent can use, with a search by name once the list is long enough. The tab loads
 * the toolbox for the agent's id, counts the whole of it, and draws only what searchToolbox leaves
 * for the typed query. The rows keep no state of their own. The tab holds the id of the unfolded
 * server and hands each server row a flag and a toggle, so no two servers with different ids are
 * open together.
 */
import { type AgentConfig, beginningOf, Clamp, EmptyState, Icon, ListStates, mergeClassNames, useLoaded } from "@core";
import {
  Check,
  ChevronDown,
  ChevronRight,
  Code,
  Database,
  Globe,
  type LucideIcon,
  Search,
  ShieldCheck,
  TriangleAlert,
  Wrench,
} from "lucide-react";
import { useState } from "react";
import { type AgentTool, fetchAgentToolbox, type McpServer, searchToolbox, toolTotal } from "./agent-tools";

/**
 * Compared with the whole toolbox and not with the matches, so the field does not vanish while a
 * query narrows the list. With 5 tools only the count is shown, with 6 the search field comes too.
 */
const SEARCH_FROM = 6;

export const HANDLER_TYPE_ICONS: Record<string, LucideIcon> = { api_call: Globe, d1_query: Database, custom: Code };

/**
 * The hasOwn check keeps inherited names out: a handler type of "constructor" would otherwise find
 * a function of Object.prototype and pass it on as an icon. A type that is not in the table gets
 * the wrench.
 */
const iconOf = (handlerType: string): LucideIcon =>
  (Object.hasOwn(HANDLER_TYPE_ICONS, handlerType) && HANDLER_TYPE_ICONS[handlerType]) || Wrench;

/** The tools of an agent, its own and those of the servers it is connected to. */
export function AgentToolsTab({ agent: { id } }: { agent: AgentConfig }) {
  const loaded = useLoaded(id, (agentId, signal) => fetchAgentToolbox({ id: agentId }, signal));
  const [query, setQuery] = useState("");
  // Null while all servers are folded. A query that hides the open server leaves this id alone, so
  // the server is still unfolded when the query is cleared.
  const [open, setOpen] = useState<string | null>(null);
  // An empty toolbox stands in until there is a value, so counting and searching need no null
  // check.
  const all = loaded.value ?? { tools: [], servers: [] };
  const total = toolTotal(all);
  const { tools, servers } = searchToolbox(all, query);
  // These are the totals before the search, while the headings further down count the matches.
  // With 13 tools in all and one match the line still says 13.
  const facts = (
    <span className="meta">
      {total} tools · {all.servers.length} MCP
    </span>
  );
  return (
    <ListStates
      loaded={loaded}
      isEmpty={total === 0}
      empty={
        <EmptyState icon={Wrench} title="No tools connected">
          Add tools via Console → Tools
        </EmptyState>
      }
    >
      {total >= SEARCH_FROM ? (
        <label className="find">
          <Icon icon={Search} size="sm" />
          <input
            placeholder="Search tools…"
            aria-label="Search tools"
            value={query}
            onChange={({ currentTarget }) => setQuery(currentTarget.value)}
          />
          {facts}
        </label>
      ) : (
        <div className="panel-cap">{facts}</div>
      )}
      {tools.length > 0 && (
        <>
          <h2 className="rule">AGENT TOOLS · {tools.length}</h2>
          {tools.map((tool) => (
            <ToolRow key={tool.id} tool={tool} />
          ))}
        </>
      )}
      {servers.length > 0 && (
        <>
          <h2 className="rule">MCP SERVERS · {servers.length}</h2>
          {servers.map((server) => (
            <ServerRows
              key={server.id}
              server={server}
              open={server.id === open}
              onToggle={() => setOpen(server.id === open ? null : server.id)}
            />
          ))}
        </>
      )}
      {tools.length + servers.length === 0 && <EmptyState>No tool has this in its name.</EmptyState>}
    </ListStates>
  );
}

/**
 * The filter drops false and empty text before joining: a disabled tool of type "api_call" reads
 * "disabled · api_call", and one with no type reads "disabled" without a stray dot.
 */
const ToolRow = ({ tool: { name, description, handlerType, needsApproval, enabled } }: { tool: AgentTool }) => (
  <div className={mergeClassNames("item kit", !enabled && "off")}>
    <span className="mark">
      <Icon icon={iconOf(handlerType)} />
    </span>
    <div className="item-body">
      <div className="item-line">
        <span className="item-title cut kit-name">{name}</span>
        {needsApproval && (
          <span className="state tone-attention" title="Approval required">
            <Icon icon={ShieldCheck} size="sm" label="Approval required" />
          </span>
        )}
        <span className="meta">{[!enabled && "disabled", handlerType].filter(Boolean).join(" · ")}</span>
      </div>
      {description && <Clamp as="p">{description}</Clamp>}
    </div>
  </div>
);

interface ServerRowsProps {
  server: McpServer;
  open: boolean;
  onToggle: () => void;
}

/**
 * The number in the row is toolCount, which can be larger than the number of rows that unfold. The
 * unfolded tools carry no id, so their name is the React key and has to be distinct within one
 * server.
 */
const ServerRows = ({ server, open, onToggle }: ServerRowsProps) => (
  <>
    <button type="button" className="item kit" aria-expanded={open} onClick={onToggle}>
      <span className={mergeClassNames("mark", server.isActive ? "tone-ok" : "tone-attention")}>
        <Icon icon={server.isActive ? Check : TriangleAlert} label={server.isActive ? "Active" : "Not active"} />
      </span>
      <span className="item-body">
        <span className="item-line">
          <span className="item-title cut kit-name">{server.name}</span>
          <span className="meta cut">
            {server.transport} · {server.toolCount} tools
          </span>
          <Icon icon={open ? ChevronDown : ChevronRight} size="sm" />
        </span>
      </span>
    </button>
    {open &&
      server.tools.map(({ name, description }) => (
        <div key={name} className="item kit sub">
          <span className="kit-name">{name}</span>
          <span className="meta cut grow">{beginningOf(description)}</span>
        </div>
      ))}
  </>
);
