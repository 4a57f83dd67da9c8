/*
 * Draws a task's checkpoints in the order they are given, each with the votes already cast on it.
 * A vote runs through the shared approval actions, which do the work and then reload the task.
 * Nothing is kept here, so a new status or vote shows only once fresh checkpoints come in as
 * props.
 */
import { Button, Icon } from "@core";
import { Check, Flag, X } from "lucide-react";
import type { CrewlineCheckpoint } from "../../../crewline";
import { TaskSection } from "../parts/section";
import { TaskStatusChip } from "../parts/status-chip";
import { approveCrewlineCheckpoint } from "./approval-operations";
import type { ApprovalActions } from "./use-approval-actions";

interface CheckpointsSectionProps {
  checkpoints: readonly CrewlineCheckpoint[];
  actions: ApprovalActions;
}

export const CheckpointsSection = ({ checkpoints, actions }: CheckpointsSectionProps) => (
  <TaskSection title="Checkpoints">
    {checkpoints.map((checkpoint) => (
      <Checkpoint key={checkpoint.id} checkpoint={checkpoint} actions={actions} />
    ))}
  </TaskSection>
);

function Checkpoint({ checkpoint, actions }: { checkpoint: CrewlineCheckpoint; actions: ApprovalActions }) {
  const { id, title = "Checkpoint", description, status, approvals } = checkpoint;
  // Both buttons share one operation and differ in the decision. The key has to carry decision and
  // id, because the ring turns where the running key matches: while "checkpoint:approved:7" runs,
  // the reject button of 7 is disabled but shows no ring.
  const vote = (decision: "approved" | "rejected") =>
    actions.button(`checkpoint:${decision}:${id}`, () => approveCrewlineCheckpoint(id, decision));
  return (
    <div className="item">
      <Icon icon={Flag} className="mark" />
      <div className="item-body">
        <span className="item-line">
          <span className="item-title">{title}</span>
          <TaskStatusChip value={status} />
        </span>
        {description && <span className="task-said">{description}</span>}
        {approvals.length > 0 && (
          <ul className="task-votes">
            {approvals.map((approval) => {
              const isApproved = approval.status === "approved";
              // Falls back only on null or undefined, first to the id and then to "Someone"; an
              // empty name would stay empty.
              const who = approval.approverName ?? approval.approverId ?? "Someone";
              return (
                <li key={approval.id}>
                  <Icon icon={isApproved ? Check : X} size="sm" className={isApproved ? "tone-ok" : "tone-danger"} />
                  {who} — {approval.status}
                  {approval.comment && ` · ${approval.comment}`}
                </li>
              );
            })}
          </ul>
        )}
        {status !== "approved" && status !== "rejected" && (
          <div className="acts">
            <Button small {...vote("approved")}>
              Approve
            </Button>
            <Button small {...vote("rejected")}>
              Reject
            </Button>
          </div>
        )}
      </div>
    </div>
  );
}
