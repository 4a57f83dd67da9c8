/*
 * Draws one agent session as a card: a ring, a status word, the progress, the steps and the
 * buttons that suit its state. The status is first reduced to a group, and the group picks the
 * tone, the ring and the buttons; the rules for this come from session-rules. The card keeps
 * nothing but whether its steps are unfolded. Each button passes the session or its id up to the
 * caller, and the card changes only when it is given another session.
 */
import {
  AgentRing,
  type AgentState,
  Clamp,
  Icon,
  IconButton,
  mergeClassNames,
  StateLabel,
  StatusCue,
  type Tone,
} from "@core";
import { ChevronRight, CircleX, PanelRight, Pause, Play } from "lucide-react";
import { useId, useState } from "react";
import type { AgentSession, AgentSessionStep } from "../../realtime";
import {
  formatSessionDuration,
  SESSION_STEP_ICONS,
  type SessionGroup,
  sessionCardStatus,
  sessionDuration,
  sessionGroup,
  sessionProgress,
} from "./session-rules";
import "./sessions.css";

export interface SessionActions {
  onPause: (id: string) => void;
  onCancel: (id: string) => void;
  onResume: (id: string) => void;
}

export interface AgentSessionCardProps extends SessionActions {
  session: AgentSession;
  /** Gives the agent its colour. */
  agentId?: string;
  /**
   * Without it a completed or failed card has no button at all.
   */
  onOpenPanel?: (session: AgentSession) => void;
}

/**
 * Keyed by the full set of groups, so a new group won't compile until it has a tone here, even if
 * that is undefined for a plain label.
 */
const TONES: Readonly<Record<SessionGroup, Tone | undefined>> = {
  active: "working",
  paused: "attention",
  completed: "ok",
  failed: "danger",
  cancelled: undefined,
};
/**
 * The ring tells whether the agent is at work, not how the work ended: completed and failed both
 * read idle.
 */
const RING: Readonly<Record<SessionGroup, AgentState>> = {
  active: "working",
  paused: "waits",
  completed: "idle",
  failed: "idle",
  cancelled: "off",
};

/** Work of an agent in several steps, under way beside the talk. */
export function AgentSessionCard({ session, agentId, onOpenPanel, ...actions }: AgentSessionCardProps) {
  const { agent_name = "", title = "", status, steps = [], result, error } = session;
  // Undefined for a status that the rules don't know; tone, ring and buttons each have to cope
  // with that.
  const group = sessionGroup(session);
  // With 1 of 2 steps done this gives 0.5, which fills both the ring and the bar, and the text
  // "1/2 steps", which also names the bar for screen readers.
  const { done, text } = sessionProgress(session);
  const duration = sessionDuration(session);
  const [isOpen, setOpen] = useState(true);
  // Several cards can stand on one page, so each needs its own id to tie the toggle to its list.
  const list = useId();
  // A session that waits for input belongs to the active group, so it must be asked for before the
  // table, which would show it as working. An unknown status takes the ring of a cancelled one.
  const ring = status === "waiting_input" ? "waits" : RING[group ?? "cancelled"];
  return (
    <section className={mergeClassNames("session-card", group)} aria-label={`${agent_name}: ${title}`}>
      <AgentRing id={agentId} name={agent_name} state={ring} done={done} />
      <div className="session-body">
        <header className="session-head">
          <span className="bot">{agent_name}</span>
          <StateLabel tone={status === "waiting_input" ? "attention" : group && TONES[group]}>
            {sessionCardStatus(status)}
          </StateLabel>
          <span className="grow" />
          <span className="meta">{text}</span>
          {duration > 0 && <span className="meta">{formatSessionDuration(duration)}</span>}
          <SessionButtons session={session} group={group} onOpenPanel={onOpenPanel} {...actions} />
        </header>
        <div className="session-title">{title}</div>
        <div className="bar session-bar" role="img" aria-label={text} style={{ "--done": done }} />
        {steps.length > 0 && (
          <button
            type="button"
            className="link-btn session-toggle"
            aria-expanded={isOpen}
            aria-controls={list}
            onClick={() => setOpen(!isOpen)}
          >
            Steps
            <Icon icon={ChevronRight} size="sm" />
          </button>
        )}
        {isOpen && steps.length > 0 && (
          <ol id={list}>
            {steps.map((step) => (
              <StepLine key={step.id} step={step} />
            ))}
          </ol>
        )}
        {status === "completed" && result && (
          <Clamp as="p" className="session-result">
            {result.slice(0, 300)}
          </Clamp>
        )}
        {status === "failed" && error && <p className="tone-danger">{error}</p>}
      </div>
    </section>
  );
}

type SessionButtonsProps = Pick<AgentSessionCardProps, "session" | "onOpenPanel"> &
  SessionActions & { group: SessionGroup | undefined };

/**
 * Offers what the group allows: an active session can be paused or cancelled, a paused one
 * resumed, and one that has ended by itself looked at. A cancelled or unknown one gets nothing.
 */
function SessionButtons({ session, group, onPause, onCancel, onResume, onOpenPanel }: SessionButtonsProps) {
  const { id } = session;
  if (group === "active")
    return (
      <>
        <IconButton icon={Pause} label="Pause" onClick={() => onPause(id)} />
        <IconButton icon={CircleX} label="Cancel" onClick={() => onCancel(id)} />
      </>
    );
  if (group === "paused") return <IconButton icon={Play} label="Resume" onClick={() => onResume(id)} />;
  if ((group === "completed" || group === "failed") && onOpenPanel)
    return <IconButton icon={PanelRight} label="View Details" onClick={() => onOpenPanel(session)} />;
  return null;
}

/**
 * Used by the card and by the details panel. The label is the status with spaces for underscores,
 * so "waiting_input" is read as "waiting input"; a status without an icon gets an empty span
 * instead.
 */
export function StepMark({ status = "" }: Pick<AgentSessionStep, "status">) {
  const kind = SESSION_STEP_ICONS[status];
  return kind ? (
    <StatusCue kind={kind} label={status.replaceAll("_", " ")} className={status === "skipped" ? "faint" : undefined} />
  ) : (
    <span className="cue" />
  );
}

/**
 * Each extra belongs to one status: output to a running step, the error to a failed one, the
 * duration to a completed one. A running step that carries both "12 of 38" and an error therefore
 * shows only "12 of 38".
 */
function StepLine({ step }: { step: AgentSessionStep }) {
  const { title, status, output, error, duration_ms = 0 } = step;
  return (
    <li className={mergeClassNames("session-line", status)}>
      <StepMark status={status} />
      <div className="grow">
        <span className="session-step-title">{title}</span>
        {status === "running" && output && (
          <Clamp as="div" className="meta">
            {output}
          </Clamp>
        )}
        {status === "failed" && error && <div className="tone-danger">{error}</div>}
      </div>
      {status === "completed" && duration_ms > 0 && <span className="meta">{formatSessionDuration(duration_ms)}</span>}
    </li>
  );
}
