/*
 * Shows one agent's panel: its name and facts, its description, a notification switch, daily
 * report settings and its routines. The admin check decides what is drawn: others get a sentence
 * in place of the routines, and neither the cockpit link nor the switch. The panel is keyed by the
 * agent's id, so choosing another agent mounts it anew and no state carries over.
 */
import {
  type AgentConfig,
  AgentRing,
  canActAsAdmin,
  isAgentNotifyMuted,
  Switch,
  safePath,
  setAgentNotifyMuted,
  TextParts,
} from "@core";
import { useState } from "react";
import { DailyReportSettings } from "./daily-report-settings";
import { TeammateRoutines } from "./teammate-routines";
import "./routines.css";

/** An agent as a teammate: who it is, what it tells and does by itself. */
export const TeammateTab = ({ agent }: { agent: AgentConfig }) => <Teammate key={agent.id} agent={agent} />;

function Teammate({ agent }: { agent: AgentConfig }) {
  const { id, name, model, toolCount, mcpCount, description } = agent;
  const isAdmin = canActAsAdmin();
  // A count of 0 drops out like a missing one: no tools and 2 MCP leave the model and "2 MCP".
  // With nothing left, the line reads "Teammate".
  const facts = [model, toolCount && `${toolCount} tools`, mcpCount && `${mcpCount} MCP`].filter(Boolean);
  return (
    <div className="teammate" data-testid="teammate-panel">
      <header className="teammate-head">
        <AgentRing id={id} name={name} />
        <div className="grow">
          <h2 className="strong">{name}</h2>
          <p className="meta">{facts.join(" · ") || "Teammate"}</p>
        </div>
      </header>
      {description && (
        <p className="teammate-words">
          <TextParts text={description} />
        </p>
      )}
      {isAdmin && (
        <>
          <a href={safePath`#/console/agents/${id}/cockpit`}>Open Bot Cockpit</a>
          <NotifySwitch agentId={id} />
        </>
      )}
      <DailyReportSettings agentId={id} />
      {isAdmin ? (
        <TeammateRoutines agentId={id} />
      ) : (
        <p className="meta">Routines and settings for this teammate are managed by an admin.</p>
      )}
    </div>
  );
}

function NotifySwitch({ agentId }: { agentId: string }) {
  // The stored setting is read once, at mount. This relies on the key in TeammateTab; without it
  // the switch would go on showing the former agent's setting.
  const [isMuted, setMuted] = useState(() => isAgentNotifyMuted(agentId));
  const [hasFailed, setFailed] = useState(false);
  const toggle = () => {
    // Stored first, shown after: when storing fails the switch stays where it was and the message
    // appears. The next toggle that succeeds clears it.
    const isKept = setAgentNotifyMuted(agentId, !isMuted);
    setFailed(!isKept);
    if (isKept) setMuted(!isMuted);
  };
  return (
    <div>
      <div className="routines-head">
        <div className="grow">
          <p>Notifications</p>
          <p className="meta">{isMuted ? "Off on this device" : "Notify me when this teammate starts a run"}</p>
        </div>
        <span className="meta">{isMuted ? "Off" : "On"}</span>
        <Switch label="Notifications" checked={!isMuted} onChange={toggle} />
      </div>
      <p className="tone-danger" role="status">
        {hasFailed && "Could not save this setting on this device."}
      </p>
    </div>
  );
}
