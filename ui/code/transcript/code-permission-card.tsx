/*
 * Shows one permission request of a tool, with its status, path and preview. While the request is
 * pending, the card ends in the answer buttons and their countdown; afterwards the buttons give
 * way to a line with the outcome, and the caller's mark replaces the warning icon. The card itself
 * can hold the keyboard focus: it takes it when the parent asks for that, and again when the
 * buttons disappear under the user's hands.
 */
import { Button, Icon, mergeClassNames, StateLabel, useNow, writeOn } from "@core";
import { ShieldAlert } from "lucide-react";
import { type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { approvalStatusStyle } from "../../agents";
import type { CodePermissionView } from "../session/session-state";
import { CodePermissionPreview } from "./code-permission-preview";
import { PERMISSION_STATUS_STYLE_KEYS, permissionActionTitle, permissionOutcomeText } from "./outcome-texts";
import { escapeInvisibleChars, formatCountdown } from "./shown-text";

export type AnswerPermission = (requestId: string, decision: "allow" | "deny") => unknown;

export interface CodePermissionCardProps {
  tool: string;
  perm: CodePermissionView;
  focusMe: boolean;
  onAnswer: AnswerPermission;
  /** Marks it on the line of what has been done, once it no longer waits. */
  mark: ReactNode;
  /** What came of it. */
  children?: ReactNode;
}

/** Somebody who writes is not interrupted. */
const isWriting = () => {
  const box = document.activeElement;
  // An empty field does not count as writing, since no started text is interrupted when the focus
  // leaves it.
  return (box instanceof HTMLTextAreaElement || box instanceof HTMLInputElement) && box.value !== "";
};

/** What Claude Code wants to do, exactly, and the user's yes or no. */
export function CodePermissionCard(props: CodePermissionCardProps) {
  const { tool, perm, focusMe, mark, children } = props;
  const { status, kind, payload } = perm;
  const isPending = status === "pending";
  const { label, icon, tone } = approvalStatusStyle(PERMISSION_STATUS_STYLE_KEYS[status]);
  const title = permissionActionTitle(kind, tool);
  // An absent or empty path stays falsy, so no line is drawn for it below.
  const path = payload?.path && escapeInvisibleChars(payload.path);

  const card = useRef<HTMLElement>(null);
  // Remembers the state of the previous run of the effect. A card that was settled from the start
  // therefore never looks like one that has just been answered.
  const wasPending = useRef(isPending);
  // The pressed button is gone by then.
  useLayoutEffect(() => {
    // When a focused button is removed, the focus falls back to the body. If the user has moved on
    // to another element in the meantime, this is false and the focus stays where it is.
    const hasLostFocus = wasPending.current && !isPending && document.activeElement === document.body;
    wasPending.current = isPending;
    if (hasLostFocus && !writeOn(card.current)) card.current?.focus({ preventScroll: true });
  }, [isPending]);
  // Runs when focusMe changes, not on each render, so a card that has had its turn does not pull
  // the focus back later.
  useEffect(() => {
    if (focusMe && !isWriting()) card.current?.focus({ preventScroll: true });
  }, [focusMe]);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set has a look of its own
    <section
      ref={card}
      role="group"
      tabIndex={-1}
      className={isPending ? "ask waits permit" : "code-call permit"}
      aria-label={`${title}: ${label}`}
      data-testid="code-permission"
      data-status={status}
    >
      <div className={isPending ? "ask-title" : "permit-head"}>
        {isPending ? <Icon icon={ShieldAlert} className="tone-attention" /> : mark}
        <span className="grow permit-tool">
          {title}: <span className="mono">{escapeInvisibleChars(tool)}</span>
        </span>
        <StateLabel tone={tone} icon={icon}>
          {label}
        </StateLabel>
      </div>
      {path && (
        <p className="permit-path" title={path}>
          {path}
        </p>
      )}
      <CodePermissionPreview kind={kind} payload={payload} />
      {payload?.truncated && (
        <p className="meta permit-cap">
          This preview is cut short. If you allow it, the model's full input is used, not only what is shown here.
        </p>
      )}
      {isPending ? <Answers {...props} /> : <p className="meta permit-cap">{permissionOutcomeText(perm)}</p>}
      {children}
    </section>
  );
}

/**
 * Draws the buttons, the remaining time and the error of the last try. Allow shows the busy state
 * while an answer is on its way, and Deny is disabled for that time, so that no opposite answer
 * can follow.
 */
function Answers({ perm, onAnswer }: CodePermissionCardProps) {
  const { requestId, expiresAt, answering, error } = perm;
  const now = useNow(1000, expiresAt !== null);
  const left = expiresAt === null ? null : expiresAt - now;
  // Zero counts as expired already: with expiresAt at 10000 and now at 10000, nothing is left and
  // both buttons close. Without a deadline, `left` is null and the request does not expire here.
  const isExpired = left !== null && left <= 0;
  const isClosed = requestId === null || isExpired;
  // The buttons are disabled without an id, but the check is still needed to narrow the type to a
  // string for onAnswer.
  const answer = (decision: "allow" | "deny") => () => requestId !== null && onAnswer(requestId, decision);
  return (
    <div className="ask-acts">
      <Button kind="primary" busy={answering} disabled={isClosed} onClick={answer("allow")}>
        Allow
      </Button>
      <Button disabled={isClosed || answering} onClick={answer("deny")}>
        Deny
      </Button>
      {left !== null && (
        <span className={mergeClassNames("meta", "permit-left")}>
          {isExpired
            ? "Timing out. Nothing runs without your answer."
            : `Expires in ${formatCountdown(left)}. No answer means Deny.`}
        </span>
      )}
      {error && (
        <span className="tone-danger" role="alert">
          {error}
        </span>
      )}
    </div>
  );
}
