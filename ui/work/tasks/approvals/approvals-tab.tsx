import { Banner, Button, ListStates, type Loaded } from "@core";
import type { CrewlineAgent } from "../../../crewline";
import { CheckpointsSection } from "./checkpoints-section";
import type { TaskApprovals } from "./load-approvals";
import { PlansSection } from "./plans-section";
import { QuestionsSection } from "./questions-section";
import { ReviewSection } from "./review-section";
import { TodosSection } from "./todos-section";
import { useApprovalActions } from "./use-approval-actions";
import type { OnOvertaken } from "./use-overtaken";

export interface TaskApprovalsTabProps {
  taskId: string;
  agents: readonly CrewlineAgent[];
  /**
   * Owned by the caller. The tab reloads it on retry and hands it to `useApprovalActions`.
   */
  approvals: Loaded<TaskApprovals>;
  /**
   * Passed on to plans and questions only.
   */
  onOvertaken: OnOvertaken;
}

/** All that waits for people on a task. */
export function TaskApprovalsTab({ taskId, agents, approvals, onOvertaken }: TaskApprovalsTabProps) {
  const actions = useApprovalActions(approvals);
  // Before the first load there is no value, and the empty object leaves every part undefined
  // instead of throwing.
  const { plans, questions, todos, checkpoints, reviewRequest, isPartial } = approvals.value ?? {};
  // True also when parts are merely undefined. That is why the "Nothing to approve" text further
  // down asks for `!isPartial` too: a part that failed to load may well hold something.
  const hasNothing = !reviewRequest && !plans?.length && !questions?.length && !todos?.length && !checkpoints?.length;
  return (
    <ListStates loaded={approvals} isEmpty={false} empty={null}>
      <div className="task-parts">
        {actions.error && (
          <Banner tone="danger" onDismiss={actions.dismiss}>
            {actions.error}
          </Banner>
        )}
        {isPartial && (
          <Banner
            tone="danger"
            action={
              <Button small busy={approvals.loading} onClick={() => void approvals.reload()}>
                Retry
              </Button>
            }
          >
            Some items could not be loaded.
          </Banner>
        )}
        <ReviewSection taskId={taskId} request={reviewRequest ?? null} agents={agents} actions={actions} />
        {Boolean(plans?.length) && <PlansSection {...{ actions, onOvertaken }} plans={plans ?? []} />}
        {Boolean(questions?.length) && <QuestionsSection {...{ actions, onOvertaken }} questions={questions ?? []} />}
        {Boolean(todos?.length) && <TodosSection todos={todos ?? []} actions={actions} />}
        {Boolean(checkpoints?.length) && <CheckpointsSection checkpoints={checkpoints ?? []} actions={actions} />}
        {hasNothing && !isPartial && (
          <p className="task-words meta">
            Nothing to approve — no plans, questions, todos, or checkpoints on this task.
          </p>
        )}
      </div>
    </ListStates>
  );
}
