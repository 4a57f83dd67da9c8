/*
 * Shows the review state of a task in one of three ways: the request that is there, the form to
 * make one, or a link that opens the form. A request always wins over the form, so after a
 * successful send the reloaded task switches the view. Asking and resolving both run through the
 * shared approval actions. The note is kept as text per task, while the chosen reviewer lives only
 * in the form's state.
 */
import { Button, Field, Icon, LinkButton, Select, useKeptText } from "@core";
import { UserCheck } from "lucide-react";
import { useState } from "react";
import { type CrewlineAgent, type CrewlineReviewRequest, isPerson } from "../../../crewline";
import { TaskSection } from "../parts/section";
import { shownTime } from "../parts/shown-time";
import { requestTaskReview, resolveTaskReview } from "./approval-operations";
import type { ApprovalActions } from "./use-approval-actions";

interface ReviewSectionProps {
  taskId: string;
  request: CrewlineReviewRequest | null;
  agents: readonly CrewlineAgent[];
  actions: ApprovalActions;
}

/** Whom the task was given to for a review, or the way to give it to somebody. */
export function ReviewSection({ taskId, request, agents, actions }: ReviewSectionProps) {
  const [note, setNote] = useKeptText(`review-note:${taskId}`);
  // Only the first render looks at the note: one kept from earlier opens the form at once, and
  // emptying the field later does not close it.
  const [isAsking, setAsking] = useState(note !== "");
  // Used both for Cancel and as the follow-up of a sent request, so in both cases the note is
  // emptied and would not open the form again.
  const close = () => {
    setNote("");
    setAsking(false);
  };
  return (
    <TaskSection title="Review">
      {request ? (
        <Requested taskId={taskId} request={request} agents={agents} actions={actions} />
      ) : isAsking ? (
        <RequestForm {...{ taskId, agents, actions, note, setNote }} onClose={close} />
      ) : (
        <p className="task-words">
          <LinkButton onClick={() => setAsking(true)}>Request a review…</LinkButton>
        </p>
      )}
    </TaskSection>
  );
}

function Requested({ taskId, request, agents, actions }: ReviewSectionProps & { request: CrewlineReviewRequest }) {
  const { reviewerAgentId, requestedAt, note } = request;
  // Searches all agents, not just those the form offers. A reviewer who is not in the list is
  // shown by id.
  const reviewer = agents.find(({ id }) => id === reviewerAgentId)?.name ?? reviewerAgentId;
  // The type is taken from resolveTaskReview, so the buttons can pass only what that operation
  // accepts. Each resolution has its own key, which puts the ring on the button that was pressed.
  const resolve = (resolution: Parameters<typeof resolveTaskReview>[1]) =>
    actions.button(`review:${resolution}`, () => resolveTaskReview(taskId, resolution));
  return (
    <div className="item">
      <Icon icon={UserCheck} className="mark" />
      <div className="item-body">
        <span className="item-line">
          <span className="item-title">Review requested — {reviewer}</span>
          <time className="item-end">{shownTime(requestedAt)}</time>
        </span>
        {note && <span className="task-said">{note}</span>}
        <div className="acts">
          <Button small {...resolve("approved")}>
            Approve
          </Button>
          <Button small {...resolve("commented")}>
            Commented
          </Button>
          <Button small kind="quiet" {...resolve("withdrawn")}>
            Withdraw
          </Button>
        </div>
      </div>
    </div>
  );
}

interface RequestFormProps extends Omit<ReviewSectionProps, "request"> {
  note: string;
  setNote: (note: string) => void;
  onClose: () => void;
}

function RequestForm({ taskId, agents, actions, note, setNote, onClose }: RequestFormProps) {
  // An empty string stands for no choice. It matches the first entry of the select and keeps the
  // send button disabled.
  const [reviewerId, setReviewer] = useState("");
  // A note of nothing but spaces is sent as undefined, not as an empty string. The reviewer has to
  // be chosen from agents that isPerson accepts.
  const send = actions.button(
    "review:request",
    () => requestTaskReview(taskId, reviewerId, note.trim() || undefined),
    onClose,
  );
  return (
    <div className="task-words task-fields">
      <Select
        aria-label="Reviewer"
        // One that is there again takes no focus.
        autoFocus={!note}
        options={[
          { value: "", label: "Pick a reviewer (human or team)…" },
          ...agents.filter(isPerson).map(({ id, name }) => ({ value: id, label: name })),
        ]}
        value={reviewerId}
        onChange={setReviewer}
      />
      <Field
        aria-label="Note"
        placeholder="Note (optional)"
        value={note}
        onChange={(event) => setNote(event.target.value)}
      />
      <div className="acts">
        <Button small {...send} disabled={send.disabled || !reviewerId}>
          Request review
        </Button>
        <Button small kind="quiet" onClick={onClose}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
