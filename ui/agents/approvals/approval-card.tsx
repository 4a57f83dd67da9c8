/*
 * Draws the card on which a person allows or denies one tool call, and what became of it
 * afterwards. ApprovalCard puts the parts together: useExpiry tells how long the answer is still
 * possible, useCallDetails folds or unfolds the call, Answers holds the buttons and Outcome
 * replaces them once the status is no longer pending. The card sends nothing itself: a decision
 * goes out through onDecision, and its progress or refusal comes back as acting and error.
 */
import {
  Button,
  beginningOf,
  Icon,
  mergeClassNames,
  parseEngineTime,
  StateLabel,
  shownText,
  TextParts,
  useNow,
  writeOn,
} from "@core";
import { ShieldAlert, ShieldQuestionMark } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { ApprovalFacts } from "./approval-facts";
import { approvalExpiryText, approvalStatusStyle, decisionScopeLabel, resolvedCallText } from "./approval-labels";
import { ApprovalParkContext } from "./approval-park-context";
import type { ApprovalRecord, DecisionScope } from "./approval-record";
import "./approvals.css";
import { formatArgsPreview } from "./args-preview";
import { APPROVAL_INVALIDATED_TEXT, APPROVAL_PAUSED_TEXT, APPROVAL_RESOLVED_ELSEWHERE_TEXT } from "./decision-refusal";

export type ApprovalAction = "approve" | "reject";

export interface ApprovalCardProps {
  record: ApprovalRecord;
  /** The viewer may decide. */
  canAct?: boolean;
  /** The decision on its way. */
  acting?: { action: ApprovalAction; scope?: DecisionScope } | null;
  /**
   * Stands beside the buttons, and also where the viewer may not decide.
   */
  error?: string | null;
  resolvedElsewhere?: boolean;
  /** The call can no longer run as proposed. */
  invalidated?: boolean;
  /** A person has control of the run. */
  paused?: boolean;
  /**
   * Starts folded, with a button to show all; without it the whole call is shown.
   */
  compact?: boolean;
  /**
   * Without it no buttons appear, even when canAct is set.
   */
  onDecision?: (action: ApprovalAction, scope?: DecisionScope) => void;
  /** Offers to allow the kind of action for a while. */
  onAllowKind?: () => void;
  allowKindOpen?: boolean;
  /** Stands below the buttons while a decision is possible. */
  children?: ReactNode;
}

/**
 * How often the remaining time is drawn anew while an approval waits.
 */
const CLOCK_MS = 30_000;

/**
 * What `performance.now()` counts from, on today's clock. The engine says what has expired: when something that still waits
 * seems to have, this computer's clock is ahead, and the count begins when the engine asked.
 */
function startOfCount({ createdAt, expiresAt }: ApprovalRecord): number {
  // Asked at 12:00, expiring at 12:05, with this clock at 12:10: the count begins at 12:00, so
  // five minutes are left instead of none. An expiry that is missing or cannot be read counts as
  // never, and the clock is taken as it is.
  const now = Date.now();
  const isAhead = (parseEngineTime(expiresAt) ?? Number.POSITIVE_INFINITY) <= now;
  // Taking performance.now() off here lets useExpiry add a later reading to get the current time.
  // That reading only grows, whatever is done to the clock. When createdAt cannot be read, the
  // count begins now.
  return ((isAhead && parseEngineTime(createdAt)) || now) - performance.now();
}

function useExpiry(record: ApprovalRecord) {
  const { status, expiresAt } = record;
  // Only a pending approval with an expiry has a countdown; for any other the hook returns null.
  const runs = status === "pending" && Boolean(expiresAt);
  // The returned value is not needed. The call is there for the redraws, as the time below is read
  // during rendering.
  useNow(CLOCK_MS, runs);
  // Counted from the first look: when the time of day is set meanwhile, the answers stay.
  const [first, setFirst] = useState({ expiresAt, countedFrom: startOfCount(record) });
  // A new expiry starts a new count. Setting state while rendering makes React render again at
  // once, and by then both values are equal, so it does not loop.
  if (first.expiresAt !== expiresAt) setFirst({ expiresAt, countedFrom: startOfCount(record) });
  return runs ? approvalExpiryText(expiresAt, first.countedFrom + performance.now()) : null;
}

/** One tool call that somebody has to confirm: what runs, for whom, where it goes, and the answers. */
export function ApprovalCard(props: ApprovalCardProps) {
  const { record, invalidated, paused, compact, children } = props;
  const { id, status, toolName, description, result, actionLocation } = record;
  const { label, icon, tone } = approvalStatusStyle(status);
  const isPending = status === "pending";
  const isExternal = actionLocation === "external";
  // Once this has expired, a pending card loses its buttons and children. The expiry note then
  // stands there, unless the call is invalidated, which has its own note.
  const expiry = useExpiry(record);
  const card = useRef<HTMLElement>(null);
  // Stays undefined without a handler, so that Answers can tell that nothing can be decided.
  // Height and focus are settled before the caller hears of it, while the pressed button is still
  // there to be measured.
  const decide: ApprovalCardProps["onDecision"] =
    props.onDecision &&
    ((action, scope) => {
      // The pressed button goes, and nothing around the card may move for that.
      if (card.current) card.current.style.minHeight = `${card.current.offsetHeight}px`;
      // The focus would be lost with the button. If writeOn does not take it, the card does, which
      // its tabIndex of -1 makes possible.
      if (!writeOn(card.current)) card.current?.focus();
      props.onDecision?.(action, scope);
    });
  const { details, unfold, isFolded } = useCallDetails(props);
  return (
    <section
      ref={card}
      tabIndex={-1}
      className={mergeClassNames(
        "ask approval",
        isPending && isExternal && "waits",
        compact && "compact",
        isFolded && "folded",
      )}
      aria-label="Approval"
      data-approval-id={id}
      data-approval-visibility={record.visibility}
      data-action-location={actionLocation}
    >
      <div className="ask-title">
        <Icon
          icon={isExternal ? ShieldAlert : ShieldQuestionMark}
          className={isPending && isExternal ? "tone-attention" : "faint"}
        />
        <span className="grow approval-name">
          Confirm before this runs: <span className="mono">{shownText(toolName)}</span>
        </span>
        <StateLabel tone={tone} icon={icon}>
          {label}
        </StateLabel>
      </div>
      <ApprovalFacts record={record} />
      {description && (
        <div className="ask-text">
          <TextParts text={shownText(description)} />
        </div>
      )}
      {isPending && <ApprovalParkContext park={record.park} compact={compact} />}
      {details}
      {!isPending && unfold}
      {status === "approved" && result !== undefined && result !== null && (
        <>
          <div className="ask-call">Result</div>
          <Json value={result} />
        </>
      )}
      {!isPending && <Outcome {...props} />}
      {isPending && paused && !invalidated && (
        <p className="approval-note" role="status" data-testid="approval-run-paused">
          {APPROVAL_PAUSED_TEXT}
        </p>
      )}
      {isPending && invalidated ? (
        <p className="approval-note tone-danger" data-testid="approval-invalidated">
          {APPROVAL_INVALIDATED_TEXT}
        </p>
      ) : (
        expiry?.expired && (
          <p className="approval-note tone-danger" data-testid="approval-expired">
            {expiry.label}
          </p>
        )
      )}
      {isPending && !expiry?.expired && (
        <>
          <Answers {...props} onDecision={decide} expiry={expiry?.label} unfold={unfold} />
          {children}
        </>
      )}
    </section>
  );
}

/** As much as three lines hold beside a thread. */
const FOLDED_LENGTH = 100;

/**
 * What runs, with what. A card in a conversation shows its beginning, so that the conversation stays in sight. Where that
 * has little height, the style sheet folds the sentence and the facts too.
 */
function useCallDetails({ record, compact }: ApprovalCardProps) {
  const { resolvedCall, argsPreview, description, status } = record;
  const [isOpen, setOpen] = useState(false);
  const call = shownText(resolvedCallText(resolvedCall));
  const hasArguments = argsPreview !== undefined && argsPreview !== null;
  // Line breaks and the indentation after them become one space, so that a preview over several
  // lines reads as one: "a,", a break, two spaces and "b" give "a, b".
  const text = shownText(hasArguments ? formatArgsPreview(argsPreview) : "").replace(/\n\s*/g, " ");
  const folded = [call, text].filter(Boolean).join(" ");
  // A short call keeps its button under a class of its own instead of losing it, because the style
  // sheet may have folded the sentence and the facts.
  const isLong = folded.length > FOLDED_LENGTH;
  // Only compact cards fold, and the choice to unfold lasts as long as the card is mounted.
  const isFolded = Boolean(compact) && !isOpen;
  const details = isFolded ? (
    folded && <pre className="output folded">{beginningOf(folded)}</pre>
  ) : (
    <>
      {call && (
        <div className="ask-call mono cut" title={call}>
          {call}
        </div>
      )}
      {hasArguments && <Json value={argsPreview} />}
    </>
  );
  // A description alone is enough for the button, even when there is neither a call nor arguments.
  const unfold = compact && (folded || description) && (
    <Button
      kind="quiet"
      small
      flush={status !== "pending"}
      className={isLong ? undefined : "unfold-short"}
      aria-expanded={isOpen}
      onClick={() => setOpen(!isOpen)}
    >
      {isOpen ? "Show less" : "Show all"}
    </Button>
  );
  return { details, unfold, isFolded };
}

const Json = ({ value }: { value: unknown }) => (
  <pre className="output scroll">
    <TextParts text={shownText(formatArgsPreview(value))} />
  </pre>
);

/**
 * The scope is named only together with who decided; without decidedBy just the status remains. A
 * rejection that nobody made has its own sentence, which wins over both.
 */
function Outcome({ record, resolvedElsewhere }: ApprovalCardProps) {
  const { status, autoResolved, decidedBy, decidedScope } = record;
  const { label } = approvalStatusStyle(status);
  const scope = decidedScope ? ` · ${decisionScopeLabel(decidedScope)}` : "";
  const outcome = decidedBy ? `${label} by ${shownText(decidedBy)}${scope}.` : `${label}.`;
  return (
    <p className="approval-note">
      {autoResolved && status === "rejected" ? "Denied — no response (fail-closed default)." : outcome}
      {resolvedElsewhere && <span data-testid="approval-resolved-elsewhere"> {APPROVAL_RESOLVED_ELSEWHERE_TEXT}</span>}
    </p>
  );
}

/**
 * Buttons for those who may decide, a waiting text for the others. An invalidated call can only be
 * denied: the approving buttons, the offer for the kind and the remaining time all go.
 */
function Answers(props: ApprovalCardProps & { expiry: string | undefined; unfold: ReactNode }) {
  const { record, canAct, acting, error, invalidated, onDecision, onAllowKind, allowKindOpen } = props;
  const expiry = props.expiry && !invalidated && (
    <span className="approval-expiry meta" data-testid="approval-expiry">
      {props.expiry}
    </span>
  );
  // Approvals are told apart by scope, so only the pressed button is busy while the others are
  // disabled. A rejection has no scope to compare.
  const isActing = (action: ApprovalAction, scope?: DecisionScope) =>
    acting?.action === action && (action === "reject" || acting.scope === scope);
  const refusal = error && (
    <span className="tone-danger" role="alert">
      {error}
    </span>
  );
  if (!canAct || !onDecision) {
    return (
      <div className="ask-acts">
        <span className="faint">Awaiting an authorized approver…</span>
        {refusal}
        {props.unfold}
        {expiry}
      </div>
    );
  }
  // One button for each scope that the record offers, in its order, the first one highlighted. A
  // record without scopes leaves only Deny and, if offered, the button for the kind.
  return (
    <div className="ask-acts">
      {!invalidated &&
        record.decisionScopes.map((scope, index) => (
          <Button
            key={scope}
            kind={index === 0 ? "primary" : "default"}
            busy={isActing("approve", scope)}
            disabled={Boolean(acting) && !isActing("approve", scope)}
            onClick={() => onDecision("approve", scope)}
          >
            {decisionScopeLabel(scope)}
          </Button>
        ))}
      <Button
        busy={isActing("reject")}
        disabled={Boolean(acting) && !isActing("reject")}
        onClick={() => onDecision("reject")}
      >
        Deny
      </Button>
      {onAllowKind && !invalidated && (
        <Button
          kind="quiet"
          disabled={Boolean(acting)}
          aria-expanded={Boolean(allowKindOpen)}
          data-testid="approval-allow-kind"
          onClick={onAllowKind}
        >
          Allow for this kind of action…
        </Button>
      )}
      {refusal}
      {props.unfold}
      {expiry}
    </div>
  );
}
