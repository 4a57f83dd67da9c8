/*
 * Lists the persona and its sessions in a group that can be folded. The sessions come from
 * useOssenSessions, which gets the agent's id, refreshToken and live. Two local flags decide how
 * much is drawn: one folds the whole group, the other lifts the limit on session rows. Clicks on
 * the persona, on a session or on the row for a new one go to the caller's callbacks, and which
 * row is active follows from the props the caller passes back.
 */
import { type AgentConfig, Icon, IconButton, modelDisplayName, Row, StatusCue, stripControlChars } from "@core";
import { ChevronDown, ChevronRight, ChevronUp, Cpu, History, Plug, Plus, Wrench } from "lucide-react";
import { useState } from "react";
import { OssenMark } from "./ossen-mark";
import { OSSEN_SESSIONS_SHOWN, type OssenSession, sessionAgeText, sessionCue } from "./ossen-session";
import { useOssenSessions } from "./use-ossen-sessions";

export interface OssenSidebarSectionProps {
  ossenAgent: Pick<AgentConfig, "id" | "description" | "model" | "toolCount" | "mcpCount">;
  /** Ossen's view is on screen. */
  ossenActive: boolean;
  /**
   * Null marks the persona's own row as the active one while the view is on screen.
   */
  activeConversationId: string | null;
  /** A reply is running there. */
  live: boolean;
  refreshToken: number;
  onOpenOssen: () => void;
  onNewChat: () => void;
  /**
   * The title is the session's own, so it is empty for an untitled one.
   */
  onSelect: (conversationId: string, title: string) => void;
}

/** Ossen and its sessions, in the sidebar. */
export function OssenSidebarSection(props: OssenSidebarSectionProps) {
  const { ossenAgent, ossenActive, activeConversationId, live, refreshToken, onNewChat, onSelect } = props;
  const sessions = useOssenSessions(ossenAgent.id, refreshToken, live);
  const [isOpen, setOpen] = useState(true);
  // Shared by the history button and the row below the list, so the two can't disagree. The
  // history button also works while the group is folded, and its effect then shows once the group
  // is unfolded.
  const [showsAll, setShowsAll] = useState(false);
  // Zero stands both for no list yet and for an empty list. The row "No sessions yet" therefore
  // tests sessions as well, so that it doesn't appear before there is an answer.
  const count = sessions?.length ?? 0;
  const toggleAll = () => setShowsAll(!showsAll);
  return (
    <div className="side-group">
      <div className="sec">
        <button type="button" className="sec-toggle grow" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <span className="sec-label">Ossen</span>
          {count > 0 && <span>{count}</span>}
          <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
        </button>
        <IconButton icon={History} size="sm" label="Session history" aria-pressed={showsAll} onClick={toggleAll} />
      </div>
      {isOpen && (
        <>
          <Persona agent={ossenAgent} active={ossenActive && !activeConversationId} onClick={props.onOpenOssen} />
          <Row icon={Plus} label="New session" onClick={onNewChat} />
          {sessions?.slice(0, showsAll ? undefined : OSSEN_SESSIONS_SHOWN).map((session) => {
            // live speaks of the conversation on screen, so a row can run only if it is active.
            // During a reply in a new session that has no id yet, no row is marked as running.
            const active = ossenActive && session.id === activeConversationId;
            return (
              <SessionRow
                key={session.id}
                session={session}
                active={active}
                running={active && live}
                onClick={() => onSelect(session.id, session.title)}
              />
            );
          })}
          {sessions && count === 0 && (
            <Row mark={<StatusCue kind="idle" label="Idle" />} label="No sessions yet" className="notmember" />
          )}
          {count > OSSEN_SESSIONS_SHOWN && (
            <Row
              icon={showsAll ? ChevronUp : ChevronDown}
              label={showsAll ? "Collapse" : `View all sessions (${count})`}
              className="notmember"
              aria-expanded={showsAll}
              onClick={toggleAll}
            />
          )}
        </>
      )}
    </div>
  );
}

interface PersonaProps {
  agent: OssenSidebarSectionProps["ossenAgent"];
  active: boolean;
  onClick: () => void;
}

function Persona({ agent, active, onClick }: PersonaProps) {
  const { description, model, toolCount, mcpCount } = agent;
  // A count of 0 or none becomes an empty text, and the filter then drops the fact with its icon,
  // so an agent without tools shows no "0".
  const facts = [
    { icon: Cpu, text: modelDisplayName(model), what: "Model" },
    { icon: Wrench, text: toolCount ? String(toolCount) : "", what: "Tools" },
    { icon: Plug, text: mcpCount ? String(mcpCount) : "", what: "MCP servers" },
  ].filter(({ text }) => text);
  return (
    <Row
      mark={<OssenMark size="sm" />}
      label={
        <>
          Ossen <span className="meta">AGENT</span>
        </>
      }
      title={stripControlChars(description) || "Autonomous assistant · always ready"}
      active={active}
      onClick={onClick}
      trailing={
        <span className="members meta">
          {facts.map(({ icon, text, what }) => (
            <span key={what} className="state" title={what}>
              <Icon icon={icon} size="sm" label={what} />
              {text}
            </span>
          ))}
        </span>
      }
    />
  );
}

interface SessionRowProps {
  session: OssenSession;
  active: boolean;
  /**
   * Implies active, as the section above works it out.
   */
  running: boolean;
  onClick: () => void;
}

/**
 * The age is worked out while rendering, so it doesn't move on until something renders the row
 * again. A running session shows "Running" in its place.
 */
function SessionRow({ session: { title, updatedAt }, active, running, onClick }: SessionRowProps) {
  // This fallback is for display only; the callback still hands on the stored title.
  const name = title || "Untitled session";
  return (
    <Row
      mark={<StatusCue {...sessionCue(updatedAt, running)} />}
      label={name}
      title={name}
      active={active}
      onClick={onClick}
      trailing={<span className="members meta">{running ? "Running" : sessionAgeText(updatedAt)}</span>}
    />
  );
}
