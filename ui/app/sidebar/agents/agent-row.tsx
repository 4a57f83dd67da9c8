import { type AgentConfig, AgentRing, countText, Icon, mergeClassNames, modelDisplayName } from "@core";
import { Lock } from "lucide-react";
import { PinButton } from "../rows/row-buttons";
import { SidebarRow } from "../rows/sidebar-row";

export interface AgentRowProps {
  agent: AgentConfig;
  /** "active": it is on screen. "open": one of its conversations is. */
  state: "active" | "open" | undefined;
  pinned: boolean;
  /** Access was asked for. */
  requested: boolean;
  onSelect: () => void;
  onTogglePin: () => void;
}

/** An agent to talk with, or one to ask for access to. */
export function AgentRow({ agent, state, pinned, requested, onSelect, onTogglePin }: AgentRowProps) {
  const { id, name, locked } = agent;
  const access = requested ? "Requested ✓" : "Request access";
  return (
    <SidebarRow
      mark={locked ? <Icon icon={Lock} /> : <AgentRing id={id} name={name} size="sm" />}
      label={
        <>
          <span className="mono">{name}</span>
          {locked ? <span className="meta"> · {access}</span> : <AgentMeta {...agent} />}
        </>
      }
      title={locked ? "Restricted agent — click to request access (#250)" : undefined}
      aria-label={locked ? `${name}, ${access}` : name}
      className={mergeClassNames(pinned && "pinned", locked && "notmember", state === "open" && "open")}
      active={state === "active"}
      actions={locked ? undefined : () => <PinButton name={name} pinned={pinned} onToggle={onTogglePin} />}
      onClick={onSelect}
    />
  );
}

/** What the agent thinks and works with. It shows while the row is in hand, as far as there is room. */
function AgentMeta({ model, toolCount, mcpCount, thinkingEnabled }: AgentConfig) {
  const facts = [
    modelDisplayName(model),
    toolCount ? countText(toolCount, "tool") : "",
    mcpCount ? `${mcpCount} MCP` : "",
    thinkingEnabled ? "Thinking" : "",
  ];
  const text = facts.filter(Boolean).join(" · ");
  return (
    <span className="agent-meta meta" title={text}>
      {text}
    </span>
  );
}
