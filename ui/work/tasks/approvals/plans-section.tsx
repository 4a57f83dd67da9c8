/*
 * Shows the plans of a task, pending ones first with buttons to approve or reject, then the others
 * with their outcome. A rejection needs a written reason, which is kept as text under a key made
 * from the plan's id. That key links the two halves: once a plan is no longer pending, its decided
 * row looks for a reason still kept there and hands it on through onOvertaken.
 */
import { Button, Field, Icon, useEscape, useKeptText } from "@core";
import { Check, ListChecks, X } from "lucide-react";
import { useState } from "react";
import { ChannelMarkdown } from "../../../agents";
import { type CrewlinePlan, showTask } from "../../../crewline";
import { TaskSection } from "../parts/section";
import { shownTime } from "../parts/shown-time";
import { TaskStatusChip } from "../parts/status-chip";
import { usePutAside } from "../parts/use-put-aside";
import { approveTaskPlan, rejectTaskPlan } from "./approval-operations";
import type { ApprovalActions } from "./use-approval-actions";
import { type OnOvertaken, useOvertaken } from "./use-overtaken";

/**
 * OpenPlan and DecidedPlan must build the same key, or a reason begun before the decision would
 * not be found after it.
 */
const reasonAgainst = (planId: string) => `plan-reason:${planId}`;

/**
 * Any status other than "pending" counts as decided, so every plan lands in exactly one of the two
 * lists.
 */
const isOpen = ({ status }: CrewlinePlan) => status === "pending";

/**
 * Empty parts are dropped before joining, so the dot stands only between two parts that are there.
 */
const byLine = ({ submittedBy, submittedAt }: CrewlinePlan) =>
  [submittedBy && `by ${submittedBy}`, shownTime(submittedAt)].filter(Boolean).join(" · ");

interface PlansSectionProps {
  plans: readonly CrewlinePlan[];
  actions: ApprovalActions;
  onOvertaken: OnOvertaken;
}

/** The open ones come first, framed: their agents stand still. */
export function PlansSection({ plans, actions, onOvertaken }: PlansSectionProps) {
  // Holds one plan id: pressing Reject on plan B after plan A moves it from A to B, and A's form
  // closes unless its own wasRejecting holds it open.
  const [rejecting, setRejecting] = useState<string | null>(null);
  const open = plans.filter(isOpen);
  return (
    <TaskSection title="Plans" count={open.length}>
      {open.map((plan) => (
        <OpenPlan
          key={plan.id}
          plan={plan}
          actions={actions}
          isRejecting={rejecting === plan.id}
          onReject={(on) => setRejecting(on ? plan.id : null)}
        />
      ))}
      {plans
        .filter((plan) => !isOpen(plan))
        .map((plan) => (
          <DecidedPlan key={plan.id} plan={plan} onOvertaken={onOvertaken} />
        ))}
    </TaskSection>
  );
}

const PlanText = ({ content }: { content: string | undefined }) =>
  content ? (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls is scrolled by the keyboard, too
    <div className="task-plan-text" tabIndex={0}>
      <ChannelMarkdown content={content} onTaskOpen={showTask} />
    </div>
  ) : null;

interface OpenPlanProps {
  plan: CrewlinePlan;
  actions: ApprovalActions;
  isRejecting: boolean;
  onReject: (on: boolean) => void;
}

function OpenPlan({ plan, actions, isRejecting, onReject }: OpenPlanProps) {
  const { id, title = "Plan", content } = plan;
  const [reason, setReason, endReason] = useKeptText(reasonAgainst(id));
  const [isAside, setAside] = usePutAside(reasonAgainst(id));
  // Read once, on the first render: a reason kept from earlier opens the form again, unless it was
  // put aside. Typing later does not change this, so the form does not close when the text is
  // emptied.
  const [wasRejecting, setWasRejecting] = useState(reason !== "" && !isAside);
  const reject = () => {
    setAside(false);
    onReject(true);
  };
  // Leaves the reason alone, so Escape hides the form and Reject… brings the same words back. Both
  // flags must be cleared, since either one keeps the form open.
  const close = () => {
    setAside(true);
    setWasRejecting(false);
    onReject(false);
  };
  return (
    <section className="ask waits" aria-label={title}>
      <div className="ask-title">
        <Icon icon={ListChecks} className="tone-attention" />
        <span className="grow">{title}</span>
        <TaskStatusChip value={plan.status} />
      </div>
      <p className="meta">{byLine(plan)}</p>
      <PlanText content={content} />
      {isRejecting || wasRejecting ? (
        <RejectForm {...{ actions, reason, setReason, endReason }} planId={id} onClose={close} />
      ) : (
        <div className="ask-acts">
          <Button kind="primary" {...actions.button(`plan:approve:${id}`, () => approveTaskPlan(id))}>
            Approve
          </Button>
          <Button disabled={actions.isBusy} onClick={reject}>
            Reject…
          </Button>
        </div>
      )}
    </section>
  );
}

interface RejectFormProps {
  planId: string;
  actions: ApprovalActions;
  reason: string;
  setReason: (reason: string) => void;
  endReason: () => void;
  onClose: () => void;
}

function RejectForm({ planId, actions, reason, setReason, endReason, onClose }: RejectFormProps) {
  useEscape(true, onClose);
  // The kept reason ends only after the rejection has succeeded; if the call throws, the words are
  // still there for another try. It also ends before the reload that follows this work, so the
  // decided row finds nothing left over.
  const send = async () => {
    await rejectTaskPlan(planId, reason.trim());
    endReason();
  };
  const reject = actions.button(`plan:reject:${planId}`, send, onClose);
  return (
    <form
      className="task-fields"
      onSubmit={(event) => {
        event.preventDefault();
        // The blank check is repeated here because a submit does not depend on the button's
        // disabled state. The onClick itself returns at once while another write runs.
        if (reason.trim()) reject.onClick();
      }}
    >
      <Field
        aria-label="Reason"
        placeholder="Why is this plan rejected?"
        // One that is there again takes no focus.
        autoFocus={!reason}
        value={reason}
        onChange={(event) => setReason(event.target.value)}
      />
      <div className="acts">
        <Button kind="danger" {...reject} disabled={reject.disabled || !reason.trim()}>
          Reject plan
        </Button>
        <Button
          kind="quiet"
          onClick={() => {
            // Cancel empties the reason before closing, while Escape only closes.
            setReason("");
            onClose();
          }}
        >
          Cancel
        </Button>
      </div>
    </form>
  );
}

function DecidedPlan({ plan, onOvertaken }: { plan: CrewlinePlan; onOvertaken: OnOvertaken }) {
  const { id, title = "Plan", status, content, reviewComment } = plan;
  const isApproved = status === "approved";
  // A kept reason is cleared here in either case. If "Too big" was written and reviewComment is
  // "Too big", nothing more happens; with another comment, or none, the written words go to
  // onOvertaken.
  useOvertaken(reasonAgainst(id), "The plan was decided on.", reviewComment, onOvertaken);
  return (
    <div className="item">
      <Icon icon={isApproved ? Check : X} className={isApproved ? "mark tone-ok" : "mark tone-danger"} />
      <div className="item-body">
        <span className="item-line">
          <span className="item-title">{title}</span>
          <TaskStatusChip value={status} />
        </span>
        <span className="meta">{byLine(plan)}</span>
        <PlanText content={content} />
        {reviewComment && <span className="task-said">↳ {reviewComment}</span>}
      </div>
    </div>
  );
}
