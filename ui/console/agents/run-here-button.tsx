/*
 * Starts and stops an agent on this computer, and draws nothing where the bridge cannot launch
 * one. An agent whose turns run locally is hosted at once on a click; any other is asked for a
 * goal first, in GoalForm. useLocalLaunch supplies the running state, readiness, error and session
 * count, and carries out the actions. RunHere adds only whether the form is open and whether
 * sessions are kept, and picks one of three views: form, notice or button.
 */
import {
  Button,
  bridge,
  Checkbox,
  countText,
  dropKeptText,
  Field,
  isComposingKeyEvent,
  localStore,
  StateLabel,
  takeLostFocus,
  useImeComposition,
  useKeptText,
} from "@core";
import { Play, Square, TriangleAlert } from "lucide-react";
import { type KeyboardEvent, useState } from "react";
import { HOST_GOAL, useLocalLaunch } from "./use-local-launch";
import "./run-here.css";

/**
 * One key without an agent id: the choice is stored for all agents together.
 */
const HOST_PERSIST_SESSIONS_KEY = "qor.hostPersistSessions";
const INSTALL_PAGE = "https://docs.claude.com/en/docs/claude-code/setup";

export interface RunHereButtonProps {
  agentId: string;
  agentName: string;
  /** "local": the agent's turns run on the computer that hosts it. */
  turnHost: string | null | undefined;
}

/** Runs an agent on this computer: once on a goal, or as its host until it is stopped. */
export const RunHereButton = (props: RunHereButtonProps) => (bridge()?.agentLaunchHere ? <RunHere {...props} /> : null);

/**
 * Separate from RunHereButton so that its hooks run only where there is a bridge that can launch.
 * They all stand above the first early return, as React needs the same hooks on each render.
 */
function RunHere({ agentId, agentName, turnHost }: RunHereButtonProps) {
  const isHosted = turnHost === "local";
  const launch = useLocalLaunch(agentId, isHosted);
  const { running, readiness, busy, error, sessions } = launch;
  // Null: the form has not been opened yet. True: it is open. False: it was open and has closed,
  // the one case in which the button takes the focus back.
  const [isAsking, setAsking] = useState<boolean | null>(null);
  // Read once, on mounting. Anything but "1", a missing value included, means no.
  const [keepsSessions, setKeeps] = useState(() => localStore.get(HOST_PERSIST_SESSIONS_KEY) === "1");
  // The bridge may be able to launch without offering session control, and then the box is not
  // shown.
  const hasSessions = isHosted && bridge()?.agentHostSessions !== undefined;

  if (isAsking && !running) {
    // Contains the agent's id, so that a goal begun for one agent does not turn up in another's
    // form.
    const keptAs = `goal:${agentId}`;
    // Drops the text and closes the form. After a launch it runs only if that reports the agent as
    // running, so a refused goal stays in the field. Cancelling also clears the error, which would
    // otherwise show beside the button.
    const end = () => {
      dropKeptText(keptAs);
      setAsking(false);
    };
    const close = () => {
      end();
      launch.clearError();
    };
    return (
      <GoalForm
        keptAs={keptAs}
        agentName={agentName}
        busy={busy}
        error={error}
        onRun={(goal) => void launch.launch(goal, keepsSessions).then((isRunning) => isRunning && end())}
        onClose={close}
      />
    );
  }
  // Null means that readiness is not known, and the normal button stays. A running agent keeps its
  // button too, or it could not be stopped from here.
  if (isHosted && !running && readiness !== null && readiness !== "ready") return <NotReady state={readiness} />;

  // An old error is cleared first, so it does not stand beside the new attempt. Hosting needs no
  // goal from the user and passes the fixed HOST_GOAL.
  const start = () => {
    launch.clearError();
    if (isHosted) void launch.launch(HOST_GOAL, keepsSessions);
    else setAsking(true);
  };
  // Unticking does more than set the next start: it also has the sessions already kept forgotten.
  // The box is shown only while nothing runs, so a running host never has its choice changed here.
  const keep = (keeps: boolean) => {
    setKeeps(keeps);
    localStore.set(HOST_PERSIST_SESSIONS_KEY, keeps ? "1" : "0");
    if (!keeps) launch.forgetSessions();
  };
  const purpose = running
    ? "Stop the local harness (presence lapses server-side)"
    : isHosted
      ? "Host this agent on this machine — turns run under your local Claude (mints a launch credential)"
      : "Run locally as the agent identity (mints a launch credential)";
  // Start label first, stop label second; `running` picks the index.
  const names = isHosted ? ["Host this agent", "Stop hosting"] : ["Run here", "Stop local"];
  // The session count and its reset button need a hosted, running agent and a known count above 0.
  // An error appears as text and also replaces the purpose in the button's title, since the text
  // may be cut short.
  return (
    <span className="run-here">
      {error && (
        <span className="run-here-error meta cut" role="alert" title={error}>
          {error}
        </span>
      )}
      {hasSessions && !running && (
        <Checkbox
          title="Keep one local Claude session per conversation so follow-up turns remember earlier ones. Applies the next time you host this agent."
          checked={keepsSessions}
          onChange={keep}
        >
          Keep sessions
        </Checkbox>
      )}
      {isHosted && running && sessions !== null && sessions > 0 && (
        <>
          <StateLabel title="Conversations this host remembers locally; idle ones are dropped after an hour.">
            {countText(sessions, "session")}
          </StateLabel>
          <Button
            small
            kind="quiet"
            title="Forget every remembered conversation; the next turn in each starts fresh."
            disabled={busy}
            onClick={() => void launch.resetSessions()}
          >
            New session
          </Button>
        </>
      )}
      <Button
        small
        className={running ? "run-here-on" : undefined}
        icon={running ? Square : Play}
        title={error ?? purpose}
        busy={busy}
        // The goal's field has been there, and had the keyboard.
        ref={isAsking === false ? takeLostFocus : undefined}
        onClick={() => (running ? void launch.stop() : start())}
      >
        {names[running ? 1 : 0]}
      </Button>
    </span>
  );
}

/**
 * Stands in the button's place, so hosting cannot be started until the state changes. It has no
 * control of its own: the check is repeated when the window gets the focus.
 */
const NotReady = ({ state }: { state: "not-installed" | "needs-login" }) =>
  state === "not-installed" ? (
    <StateLabel
      tone="attention"
      icon={TriangleAlert}
      title={`Install Claude Code (${INSTALL_PAGE}), then come back — this button re-checks on focus.`}
    >
      Install Claude Code to host
    </StateLabel>
  ) : (
    <StateLabel
      tone="attention"
      icon={TriangleAlert}
      title="Run `claude /login` in a terminal to sign in with your Claude subscription, then come back — this button re-checks on focus."
    >
      Sign in: run `claude /login`
    </StateLabel>
  );

interface GoalFormProps {
  /**
   * Name under which the unfinished goal is kept. The form only uses it; the parent drops the
   * text.
   */
  keptAs: string;
  agentName: string;
  busy: boolean;
  error: string | null;
  /**
   * Gets the goal trimmed and never empty, because both the Enter key and the Run button are
   * guarded.
   */
  onRun: (goal: string) => void;
  onClose: () => void;
}

/**
 * Never closes itself. It reports to the parent, which removes it after a successful launch or a
 * cancel.
 */
function GoalForm({ keptAs, agentName, busy, error, onRun, onClose }: GoalFormProps) {
  const [text, setText] = useKeptText(keptAs);
  const { composingRef, handlers } = useImeComposition();
  // " Check the probes " becomes "Check the probes". Spaces alone give "", which disables Run and
  // makes Enter do nothing.
  const goal = text.trim();
  const press = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms the characters and Escape discards them.
    // Without this check they would launch a half-written goal or close the form.
    if (isComposingKeyEvent(event.nativeEvent, composingRef)) return;
    if (event.key === "Enter" && goal && !busy) onRun(goal);
    else if (event.key === "Escape") onClose();
    else return;
    // Reached only for a key that was acted on. Other keys return before it, since preventing
    // their default would stop the typing.
    event.preventDefault();
  };
  const label = `Goal for ${agentName}…`;
  return (
    <span className="run-here">
      {error && (
        <span className="run-here-error meta cut" role="alert" title={error}>
          {error}
        </span>
      )}
      <Field
        autoFocus
        className="run-here-goal"
        value={text}
        placeholder={label}
        aria-label={label}
        disabled={busy}
        onChange={({ currentTarget }) => setText(currentTarget.value)}
        onKeyDown={press}
        {...handlers}
      />
      <Button
        small
        title="Run locally as the agent identity (mints a launch credential)"
        busy={busy}
        disabled={!goal}
        onClick={() => onRun(goal)}
      >
        Run
      </Button>
      <Button small kind="quiet" disabled={busy} onClick={onClose}>
        Cancel
      </Button>
    </span>
  );
}
