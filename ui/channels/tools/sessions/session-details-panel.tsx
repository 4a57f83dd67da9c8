/*
 * Shows one session at full length in a side pane: its description and facts, a row for each step,
 * then the result or the error, and a footer with the actions that its status allows. All of it is
 * derived from the session passed in, and the pane has no state of its own. Progress, duration and
 * labels come from the same rules as on the card, so both give the same figures. The buttons only
 * report the id to the caller.
 */
import { Button, mergeClassNames, messageTimeLabel, type PaneLayout, SidePane, StateLabel } from "@core";
import { ChannelMarkdown } from "../../../agents";
import type { AgentSession, AgentSessionStep } from "../../realtime";
import { type SessionActions, StepMark } from "./agent-session-card";
import { formatSessionDuration, sessionDuration, sessionProgress, sessionStatusLabel } from "./session-rules";
import "./sessions.css";

export interface SessionDetailsPanelProps extends SessionActions {
  session: AgentSession;
  /**
   * The pane stands in split layout unless the caller asks for another.
   */
  mode?: PaneLayout;
  onClose: () => void;
}

/** A session with all that its steps have brought, as it was when it was opened. */
export function SessionDetailsPanel(props: SessionDetailsPanelProps) {
  const { session, mode = "split", onClose, onPause, onCancel, onResume } = props;
  const { id, title, description, agent_name, status, created_at, steps = [], result, error } = session;
  // An unknown or missing status is labelled "Pending" here, but the footers below compare the
  // status itself, so that label alone brings no buttons.
  const { label, tone } = sessionStatusLabel(status);
  // The sum over the steps; at 0, when no step has reported a time, the fact is left out rather
  // than shown as "0ms".
  const duration = sessionDuration(session);
  const head = (
    <>
      <h2>Session Details</h2>
      <StateLabel tone={tone}>{label}</StateLabel>
      <span className="grow mono meta cut">{agent_name}</span>
    </>
  );
  return (
    <SidePane
      mode={mode}
      label="Session details"
      backLabel="Back to channel"
      head={head}
      className="session-panel"
      onClose={onClose}
    >
      <div className="scroll">
        <div className="session-about">
          <div className="strong">{title}</div>
          {description && <p>{description}</p>}
          <p className="facts">
            <span>{sessionProgress(session).text}</span>
            {duration > 0 && <span>{formatSessionDuration(duration)}</span>}
            {created_at && <span>Started {messageTimeLabel(created_at)}</span>}
          </p>
        </div>
        <ol>
          {steps.map((step, index) => (
            <SessionStepRow key={step.id} step={step} index={index} />
          ))}
        </ol>
        {status === "completed" && result && (
          <section className="session-about">
            <h3>Result</h3>
            <ChannelMarkdown content={result} />
          </section>
        )}
        {status === "failed" && error && (
          <section className="session-about tone-danger">
            <h3>Error</h3>
            <p>{error}</p>
          </section>
        )}
      </div>
      {(status === "running" || status === "pending") && (
        <footer className="session-foot">
          <Button onClick={() => onPause(id)}>Pause</Button>
          <Button kind="danger" onClick={() => onCancel(id)}>
            Cancel
          </Button>
        </footer>
      )}
      {status === "paused" && (
        <footer className="session-foot">
          <Button onClick={() => onResume(id)}>Resume</Button>
        </footer>
      )}
    </SidePane>
  );
}

export interface SessionStepRowProps {
  /**
   * Output, error and duration are all optional, and each leaves its part out when it is missing.
   */
  step: AgentSessionStep;
  /** Its place in the list, from 0. */
  index: number;
}

/**
 * Gives more than the line on the card: the description, the output of a completed step, and an
 * error whatever the status, so a completed step can show both. The output is cut to 500
 * characters of its markdown source before it is drawn, so the cut may fall inside a piece of
 * markup. The index counts from 0 and the heading from 1: index 0 with the title "Read" gives
 * "Step 1: Read".
 */
export function SessionStepRow({ step, index }: SessionStepRowProps) {
  // A missing duration counts as 0 and is not shown.
  const { title, description, status, output, error, duration_ms = 0 } = step;
  return (
    <li className={mergeClassNames("session-step", status)}>
      <StepMark status={status} />
      <div className="grow">
        <div className="item-line">
          <span className="item-title">{`Step ${index + 1}: ${title ?? ""}`}</span>
          {duration_ms > 0 && <span className="meta">{formatSessionDuration(duration_ms)}</span>}
        </div>
        {description && <p className="meta">{description}</p>}
        {status === "completed" && output && (
          <div className="session-output">
            <ChannelMarkdown content={output.slice(0, 500)} />
          </div>
        )}
        {error && <p className="tone-danger">{error}</p>}
      </div>
    </li>
  );
}
