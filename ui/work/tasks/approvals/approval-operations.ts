import { getUserData, recordOf } from "@core";
import {
  askList,
  at,
  type CrewlineTask,
  parseCrewlineCheckpoint,
  parseCrewlinePlan,
  parseCrewlineQuestion,
  parseCrewlineTask,
  parseCrewlineTodo,
  tell,
  tellFor,
  unwrapCrewlineData,
} from "../../../crewline";

/** Who decides. The boards know it from the sign-in; older ones want it said. */
export function currentTaskActor(): { id?: string; name?: string } {
  const user = getUserData();
  // `||` and not `??`, so that an empty name falls through to the email and an empty id becomes
  // undefined.
  return { id: user?.id || undefined, name: user?.name || user?.email || undefined };
}

/**
 * For the calls that must name somebody. The two review calls use `currentTaskActor().name`
 * directly and may send no name.
 */
const actorName = () => currentTaskActor().name ?? "QOR user";

export const fetchTaskPlans = (taskId: string) => askList(at`/plans/task/${taskId}`, parseCrewlinePlan);
export const fetchTaskQuestions = (taskId: string) => askList(at`/questions/task/${taskId}`, parseCrewlineQuestion);
export const fetchTaskTodos = (taskId: string) => askList(at`/todos/task/${taskId}`, parseCrewlineTodo);
export const fetchTaskCheckpoints = (taskId: string) =>
  askList(at`/checkpoints/task/${taskId}`, parseCrewlineCheckpoint);

export const approveTaskPlan = (planId: string, reviewComment = "") =>
  tellFor("POST", at`/plans/${planId}/approve`, { reviewedBy: actorName(), reviewComment }, parseCrewlinePlan);

export const rejectTaskPlan = (planId: string, rejectionReason: string) =>
  tellFor("POST", at`/plans/${planId}/reject`, { reviewedBy: actorName(), rejectionReason }, parseCrewlinePlan);

export const answerTaskQuestion = (
  questionId: string,
  { answer = "", selectedOptions = [] }: { answer?: string; selectedOptions?: readonly string[] },
) => {
  // Text and options are both sent; whichever the caller leaves out goes as "" or an empty list.
  const given = { answer, selectedOptions, answeredBy: actorName() };
  return tellFor("POST", at`/questions/${questionId}/answer`, given, parseCrewlineQuestion);
};

export const completeTaskTodo = (todoId: string) =>
  tellFor("POST", at`/todos/${todoId}/complete`, {}, parseCrewlineTodo);
export const skipTaskTodo = (todoId: string) => tellFor("POST", at`/todos/${todoId}/skip`, {}, parseCrewlineTodo);

export const approveCrewlineCheckpoint = (checkpointId: string, status: "approved" | "rejected", comment = "") => {
  // A missing id is sent as an explicit null, since JSON would drop an undefined field.
  const vote = { approverId: currentTaskActor().id ?? null, approverName: actorName(), status, comment };
  // `tell` takes no parser, so unlike the plan calls this one does not return a parsed record.
  return tell("POST", at`/checkpoints/${checkpointId}/approvals`, vote);
};

/**
 * The task sits under `task` inside the unwrapped data. Null means that the answer carried none,
 * so callers must be ready for it.
 */
function taskIn(answer: unknown): CrewlineTask | null {
  const { task } = recordOf(unwrapCrewlineData(answer));
  return task ? parseCrewlineTask(task) : null;
}

export const requestTaskReview = async (taskId: string, reviewerAgentId: string, note?: string) =>
  taskIn(
    await tell("POST", at`/tasks/${taskId}/review-request`, {
      ...{ reviewerAgentId, note },
      requestedByName: currentTaskActor().name,
    }),
  );

export type ReviewResolution = "approved" | "commented" | "withdrawn";

export const resolveTaskReview = async (taskId: string, resolution: ReviewResolution) =>
  taskIn(await tell("POST", at`/tasks/${taskId}/review-resolve`, { resolution, actorName: currentTaskActor().name }));
