/*
 * Draws the state of one live turn as a line of text, with a button for its tool log and one to
 * stop it where these are given. `turnLiveness` derives a state from the props and the present
 * time, and that state picks the verb, the warning and the highlight. The only state kept here is
 * whether the log is open; all else comes from the props at each draw.
 */
import { Button, countText, formatElapsed, mergeClassNames, thenWriteOn } from "@core";
import type { UiMode } from "@shared/bridge";
import { Fragment, useId, useState } from "react";
import type { AgentActivity, ToolLogEntry } from "./agent-turns";
import "./live-turn-indicator.css";
import { type LivenessState, turnLiveness } from "./turn-liveness";

/** What an agent that stands still waits for; "approver" when it is not the viewer who may decide. */
export type AwaitedDecision = "answer" | "approval" | "approver";

export interface LiveTurnIndicatorProps {
  name: string;
  /**
   * Must be on this computer's clock, as `anchorAt` of a turn view is, because it is subtracted
   * from `Date.now()`.
   */
  startedAt: number;
  lastSignalAt: number;
  step?: number;
  maxSteps?: number;
  tool?: string | null;
  activity?: AgentActivity;
  /**
   * Oldest first, since the open list takes its entries from the end.
   */
  log?: readonly ToolLogEntry[];
  /** The agent has the message and has not begun to answer. */
  received?: boolean;
  starting?: boolean;
  connectionLost?: boolean;
  waiting?: boolean;
  awaits?: AwaitedDecision;
  skin?: UiMode;
  onStop?: () => void;
}

const SHOWN_LOG = 8;

const AWAITED: Record<AwaitedDecision, string> = {
  answer: "waiting for your answer",
  approval: "waiting for your approval",
  approver: "awaiting an authorized approver",
};

/**
 * A state without an entry has no warning: the optional call below gives undefined, and the filter
 * removes it.
 */
const WARNINGS: Partial<Record<LivenessState, (seconds: number, awaits: AwaitedDecision) => string>> = {
  waiting: (_, awaits) => AWAITED[awaits],
  "connection-lost": (seconds) => `connection lost — no signal for ${seconds}s…`,
  "no-signal": (seconds) => `no signal for ${seconds}s…`,
};

/**
 * Waiting outranks starting, and both outrank `received`, which only replaces the verb of the
 * remaining states, silent ones included.
 */
function verbOf(state: LivenessState, awaits: AwaitedDecision, received: boolean | undefined): string {
  if (state === "waiting") return awaits === "approver" ? "is waiting…" : "is waiting for you…";
  if (state === "starting") return "is starting…";
  return received ? "received" : "is working…";
}

/** What an agent is doing right now, in one line. Whoever shows it draws it again as time goes on. */
export function LiveTurnIndicator(props: LiveTurnIndicatorProps) {
  const { name, startedAt, step, maxSteps, tool, activity, log = [], received, skin = "classic", onStop } = props;
  const { awaits = "approval" } = props;
  const [open, setOpen] = useState(false);
  // Ties the button to its own list, also when several indicators are on the page.
  const logId = useId();
  // Read once, so that the elapsed time and the silence in one line belong to the same moment.
  const now = Date.now();
  const { state, silentForSec } = turnLiveness({ ...props, anchorAt: startedAt }, now);
  const isWarning = state === "no-signal" || state === "connection-lost";
  // Waiting is highlighted like a warning but gets no warning sign, since nothing has gone wrong
  // with the connection.
  const needsLook = isWarning || state === "waiting";

  // Empty parts drop out before the separators are set. Step 3 of 5 gives "step 3/5", step 3
  // without a maximum "step 3", and step 0 nothing. A named tool takes the place of the activity,
  // and without either the line says "thinking…".
  const details = [
    formatElapsed(now - startedAt),
    step ? `step ${step}${maxSteps ? `/${maxSteps}` : ""}` : null,
    tool || (activity === "streaming" ? "streaming…" : "thinking…"),
    WARNINGS[state]?.(silentForSec, awaits),
  ].filter(Boolean);

  // The list exists only while it is open, so `aria-controls` is set only then. Its times count
  // from the start of the turn: a tool called nine seconds in shows "+9s". If the log becomes
  // empty, button and list both go, whatever `open` says.
  return (
    <>
      <div className={mergeClassNames("turn", needsLook && "attention")} data-skin={skin} data-state={state}>
        <span className="dots" aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
        <span className={mergeClassNames("turn-line grow", needsLook && "tone-attention")}>
          <b className="bot">{name}</b> {verbOf(state, awaits, received)}{" "}
          {/* A screen reader would count the seconds aloud. */}
          <span aria-live="off">
            {details.map((detail, index) => (
              <Fragment key={index}>
                {index > 0 && " · "}
                <span className={detail === tool ? "mono" : undefined}>{detail}</span>
              </Fragment>
            ))}
            {isWarning && " ⚠"}
          </span>
        </span>
        {log.length > 0 && (
          <Button
            kind="quiet"
            small
            title={open ? "Hide run activity" : "Show run activity"}
            aria-expanded={open}
            aria-controls={open ? logId : undefined}
            onClick={() => setOpen(!open)}
          >
            {countText(log.length, "tool")}
          </Button>
        )}
        {onStop && (
          <Button small title="Stop this run" onClick={thenWriteOn(onStop)}>
            Stop
          </Button>
        )}
      </div>
      {open && log.length > 0 && (
        <ul className="turn-log" id={logId}>
          {log.slice(-SHOWN_LOG).map(({ tool: called, at }) => (
            <li key={`${called} ${at}`}>
              <span className="cut grow">{called}</span>
              <span>+{formatElapsed(at - startedAt)}</span>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
