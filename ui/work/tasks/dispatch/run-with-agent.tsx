/*
 * Draws each stage of a request for a coding run, from the start button through choice and
 * confirmation to the outcome. It holds no state: `state.kind` alone selects what is shown, and
 * each button only calls back to the parent, which changes the state. Cancel and Dismiss share one
 * callback, since both lead back to the beginning.
 */
import { AgentRing, Busy, Button, Icon } from "@core";
import { Play } from "lucide-react";
import { codingRuntimeLabel } from "../runs/run-words";
import type { CodingAgentChoice, DispatchState } from "./dispatch-state";

/**
 * `onPick` is called only from the list of agents and `onConfirm` only from the question, so a run
 * takes two deliberate steps after `onStart`.
 */
export interface RunWithAgentProps {
  state: DispatchState;
  onStart: () => void;
  onPick: (agent: CodingAgentChoice) => void;
  onConfirm: () => void;
  /** Also takes away how it ended. */
  onCancel: () => void;
}

/** Another try cannot help where somebody else has to allow it first. */
const FINAL_ERRORS = ["permission", "repo_not_allowlisted"];

/**
 * Leaves out what is missing, along with its separator: a repo "web" without a runtime gives
 * "web", and neither gives an empty string.
 */
const detailOf = ({ repo, runtime }: CodingAgentChoice) =>
  [repo, runtime && codingRuntimeLabel(runtime)].filter(Boolean).join(" · ");

/** The way from the wish for a coding run to the run. */
export function RunWithAgent({ state, onStart, onPick, onConfirm, onCancel }: RunWithAgentProps) {
  switch (state.kind) {
    case "idle":
    case "loading": {
      // Both kinds share one button, which stays in place and only turns busy while the agents are
      // fetched.
      const isLoading = state.kind === "loading";
      return (
        <div className="task-words task-dispatch">
          <Button
            small
            icon={Play}
            data-testid="run-with-agent"
            title="Start a coding run: pick a repo agent, then confirm"
            busy={isLoading}
            busyLabel="Loading agents…"
            onClick={onStart}
          >
            Run with agent
          </Button>
        </div>
      );
    }
    // The list has at least one agent here, because an empty one is stored as the "no_agent" error
    // instead.
    case "picking":
      return (
        <section className="task-dispatch" data-testid="run-dispatch-picker">
          <div className="task-words acts">
            <b className="strong grow">Choose a coding agent</b>
            <Button kind="quiet" small onClick={onCancel}>
              Cancel
            </Button>
          </div>
          <ul aria-label="Coding agents">
            {state.agents.map((agent) => (
              <li key={agent.id}>
                <button type="button" className="item" onClick={() => onPick(agent)}>
                  <span className="mark">
                    <AgentRing id={agent.id} name={agent.name} size="sm" />
                  </span>
                  <span className="item-body">
                    <b className="bot">{agent.name}</b>
                    <span className="meta task-said">{detailOf(agent)}</span>
                  </span>
                </button>
              </li>
            ))}
          </ul>
        </section>
      );
    case "confirming": {
      // `repo` may be absent; the sentence then ends after "coding run", as React draws nothing
      // for undefined.
      const { name, repo } = state.agent;
      return (
        // biome-ignore lint/a11y/useSemanticElements: a question, not a form's fields
        <section className="ask" role="group" aria-label="Confirm coding run" data-testid="run-dispatch-confirm">
          <div className="ask-title">
            <Icon icon={Play} />
            <span>Start a coding run?</span>
          </div>
          <p>
            <b className="bot">{name}</b> will start a paid coding run{repo && ` on ${repo}`}. This posts an @mention of
            the agent on this task, the same as mentioning it in Comments. Crewline checks your permission and the repo
            allowlist before anything runs.
          </p>
          <div className="ask-acts">
            <Button onClick={onCancel}>Cancel</Button>
            <Button kind="primary" data-testid="run-dispatch-confirm-btn" onClick={onConfirm}>
              Start run
            </Button>
          </div>
        </section>
      );
    }
    // No button is offered here: the comment is on its way or already posted, and taking back the
    // state would not take back the request. The wait ends with a run, a reply or the timeout.
    case "posting":
    case "pending":
      return (
        <p className="task-words task-dispatch acts" role="status" data-testid="run-dispatch-pending">
          <Busy />
          {state.kind === "posting"
            ? `Asking ${state.agent.name} to start…`
            : `Waiting for ${state.agent.name} to start the run. It will appear below.`}
        </p>
      );
    case "error": {
      // The code decides whether "Try again" appears: "timeout" or "refused" shows it,
      // "permission" does not. It calls `onStart`, so the agents are loaded and chosen afresh and
      // the old request is not simply sent again. Dismiss is there in either case.
      const { code, message } = state.error;
      return (
        <div className="task-words task-dispatch" role="alert" data-testid="run-dispatch-error" data-code={code}>
          <p className="tone-danger">{message}</p>
          <div className="acts">
            {!FINAL_ERRORS.includes(code) && (
              <Button small onClick={onStart}>
                Try again
              </Button>
            )}
            <Button kind="quiet" small onClick={onCancel}>
              Dismiss
            </Button>
          </div>
        </div>
      );
    }
    // Only "started" and "queued" are left here. For the latter `note` is the first line of the
    // system's reply, followed by the fixed sentence. A further kind added to the union would land
    // here as well, and the compiler objects only if it has no `note`. Either notice stays until
    // it is dismissed, which brings the start button back.
    default:
      return (
        <div className="task-words task-dispatch acts" role="status">
          <p className="grow">
            {state.kind === "started"
              ? `Run started by ${state.agent.name}.`
              : `${state.note} Your request is queued for when that run ends.`}
          </p>
          <Button kind="quiet" small onClick={onCancel}>
            Dismiss
          </Button>
        </div>
      );
  }
}
