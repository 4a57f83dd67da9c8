/*
 * Swaps a small danger button for an inline question and calls `onRevoke` only from the question's
 * confirming button. The `isAsking` flag picks which of the two is rendered. A reason given back
 * by `onRevoke` goes through `raised` into the write state and shows under the question, which
 * stays open until the call succeeds or the user cancels.
 */
import { Button, mergeClassNames, useKeptFocus, useWrites } from "@core";
import { useState } from "react";
import { calmHeir, InlineQuestion } from "./inline-question";
import { raised } from "./raised";

export const REVOKE_CONFIRM_TEXT =
  "Revoke this agent? Its secret stops working immediately and in-flight requests expire. This cannot be undone.";

export interface ExternalAgentRevokeButtonProps {
  name: string;
  /** Gives nothing when it worked, or why it did not. */
  onRevoke: () => Promise<string | undefined>;
  className?: string;
  confirmText?: string;
}

/** Ends an agent for good, once its question was answered. */
export function ExternalAgentRevokeButton(props: ExternalAgentRevokeButtonProps) {
  const { name, onRevoke, className, confirmText = REVOKE_CONFIRM_TEXT } = props;
  const [isAsking, setAsking] = useState(false);
  const { error, running, write, clearError } = useWrites();
  const region = useKeptFocus<HTMLDivElement>(calmHeir);
  // Clears the last failure in both directions, so a question opened again does not start with the
  // error of an earlier attempt.
  const ask = (asking: boolean) => {
    clearError();
    setAsking(asking);
  };
  const revoke = () =>
    write(
      "revoke",
      () => raised(onRevoke()),
      () => setAsking(false),
    );
  return (
    <div ref={region} className={mergeClassNames("guest-revoke", className)}>
      {isAsking ? (
        <InlineQuestion
          label={`Confirm revoking ${name}`}
          testId="revoke-confirm"
          text={confirmText}
          act="Revoke agent"
          busyLabel="Revoking…"
          busy={running()}
          error={error ?? undefined}
          onAct={() => void revoke()}
          onCancel={() => ask(false)}
        />
      ) : (
        <Button small kind="danger" aria-label={`Revoke ${name}`} data-testid="revoke-open" onClick={() => ask(true)}>
          Revoke
        </Button>
      )}
    </div>
  );
}
