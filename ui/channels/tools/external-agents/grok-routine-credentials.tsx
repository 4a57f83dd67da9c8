/*
 * Lets the user rotate a routine agent's reply token and replace its key or URL, in place. `mode`
 * decides which part is on view, and `go` changes it, wiping the last error and notice on the way.
 * Both actions run through one `useWrites` and so share its error and busy state. A rotated token
 * is held in local state until the user confirms having saved it.
 */
import { API_BASE_FOR_OTHERS, Button, FieldNote, mergeClassNames, useKeptFocus, useWrites } from "@core";
import { useState } from "react";
import type { RoutineUpdate } from "./agent-rules";
import { connectorUrlFor } from "./agent-texts";
import { calmHeir, InlineQuestion } from "./inline-question";
import { raised } from "./raised";
import { RotatedTokenPanel } from "./rotated-token-panel";
import { RoutineUpdateForm } from "./routine-update-form";
import type { RotatedToken } from "./use-external-agents";
import "./external-agents.css";

const ROTATE_CONFIRM_TEXT =
  "Rotate the reply token? The old token stops working immediately, so the bot cannot reply until you replace it in the QOR connector in Grok. Open runs stay valid for the new token.";
const ROUTINE_UPDATED_TEXT = "Routine updated. Run the pre-flight to confirm the new settings.";

export interface GrokRoutineCredentialsProps {
  name: string;
  /**
   * Reports a failure as a value with `error`, unlike `onUpdateRoutine`, which gives a plain
   * string; both are turned into a thrown error before `write` sees them.
   */
  onRotate: () => Promise<RotatedToken>;
  /** Gives nothing when it worked, or why it did not. */
  onUpdateRoutine: (values: RoutineUpdate) => Promise<string | undefined>;
  className?: string;
}

/**
 * `"rotated"` shows its panel only with a token in state, so each move into or out of this mode
 * sets the token along with it.
 */
type Mode = "idle" | "confirm-rotate" | "rotated" | "edit-routine";

/** What a routine is called and answered with, and how both are replaced. */
export function GrokRoutineCredentials(props: GrokRoutineCredentialsProps) {
  const { name, onRotate, onUpdateRoutine, className } = props;
  const [mode, setMode] = useState<Mode>("idle");
  // Lives here only, until the user says that it was saved.
  const [token, setToken] = useState<string | null>(null);
  const [notice, setNotice] = useState<string | null>(null);
  // One error serves both writes. The routine form is handed it as a prop, and the note at the
  // bottom is left out in that mode, so it does not appear twice.
  const { error, running, write, clearError } = useWrites();
  // A pressed button vanishes with its mode; `calmHeir` names who gets the focus then, which is
  // "Cancel" when a question opens.
  const region = useKeptFocus<HTMLDivElement>(calmHeir);

  const go = (next: Mode) => {
    clearError();
    setNotice(null);
    setMode(next);
  };
  const rotate = () =>
    write(
      "rotate",
      async () => {
        const answer = await onRotate();
        // Thrown so that `write` takes the rotation as failed: the success callback is skipped,
        // the question stays open and the reason appears below it.
        if ("error" in answer) throw new Error(answer.error);
        return answer.token;
      },
      (rotated) => {
        setToken(rotated);
        go("rotated");
      },
    );
  const save = (values: RoutineUpdate) =>
    write(
      "routine",
      () => raised(onUpdateRoutine(values)),
      () => {
        // `go` sets the notice to null, so the text has to be set after it; the other way round it
        // would not show.
        go("idle");
        setNotice(ROUTINE_UPDATED_TEXT);
      },
    );

  return (
    <div ref={region} data-testid="grok-credentials" className={mergeClassNames("guest-part", className)}>
      {mode === "idle" && (
        <div className="acts guest-acts">
          <Button
            small
            data-testid="rotate-open"
            aria-label={`Rotate reply token for ${name}`}
            onClick={() => go("confirm-rotate")}
          >
            Rotate token
          </Button>
          <Button
            small
            data-testid="routine-open"
            aria-label={`Update routine key or URL for ${name}`}
            onClick={() => go("edit-routine")}
          >
            Update routine key / URL
          </Button>
        </div>
      )}
      {mode === "idle" && notice && (
        <p role="status" className="meta" data-testid="credential-notice">
          {notice}
        </p>
      )}
      {mode === "confirm-rotate" && (
        <InlineQuestion
          label={`Confirm rotating the reply token for ${name}`}
          testId="rotate-confirm"
          text={ROTATE_CONFIRM_TEXT}
          act="Rotate token"
          busyLabel="Rotating…"
          busy={running()}
          onAct={() => void rotate()}
          onCancel={() => go("idle")}
        />
      )}
      {mode === "rotated" && token !== null && (
        <RotatedTokenPanel
          token={token}
          connector={connectorUrlFor(API_BASE_FOR_OTHERS)}
          onDone={() => {
            // Dropped on leaving, after which this token cannot be shown again; whoever lost it
            // has to rotate once more.
            setToken(null);
            go("idle");
          }}
        />
      )}
      {mode === "edit-routine" && (
        <RoutineUpdateForm
          busy={running()}
          error={error}
          onSave={(values) => void save(values)}
          onCancel={() => go("idle")}
        />
      )}
      {mode !== "edit-routine" && error && (
        <FieldNote error data-testid="credential-error">
          {error}
        </FieldNote>
      )}
    </div>
  );
}
