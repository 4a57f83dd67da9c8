/*
 * Reads five kinds of approval data for a task side by side and joins them into one value. Each
 * read may fail alone: its part then comes from the earlier value, or is empty, and isPartial is
 * set. The load throws only if all five fail.
 */
import { getCrewlineTask, parseReviewRequest } from "../../../crewline";
import { fetchTaskCheckpoints, fetchTaskPlans, fetchTaskQuestions, fetchTaskTodos } from "./approval-operations";

const readReview = async (taskId: string) => parseReviewRequest((await getCrewlineTask(taskId)).reviewRequest) ?? null;

async function readAll(taskId: string) {
  // The order here must match the destructuring in loadApprovals, which tells the results apart by
  // position.
  return Promise.allSettled([
    fetchTaskPlans(taskId),
    fetchTaskQuestions(taskId),
    fetchTaskTodos(taskId),
    fetchTaskCheckpoints(taskId),
    readReview(taskId),
  ]);
}

const settledValue = <T>(result: PromiseSettledResult<T>): T | undefined =>
  result.status === "fulfilled" ? result.value : undefined;

/** All that waits for people on a task. A list that could not be read stays as it was before. */
export async function loadApprovals(taskId: string, before?: TaskApprovals) {
  const results = await readAll(taskId);
  const failed = results.filter((result) => result.status === "rejected");
  if (failed.length === results.length) {
    // The first failure in call order, not in time.
    const reason: unknown = failed[0]?.reason;
    throw reason instanceof Error && reason.message ? reason : new Error("Failed to load approvals");
  }
  const [plans, questions, todos, checkpoints, review] = results;
  // The review is chosen by status, not with ??: a null that was read means no request and must
  // replace an earlier one.
  return {
    plans: settledValue(plans) ?? before?.plans ?? [],
    questions: settledValue(questions) ?? before?.questions ?? [],
    todos: settledValue(todos) ?? before?.todos ?? [],
    checkpoints: settledValue(checkpoints) ?? before?.checkpoints ?? [],
    reviewRequest: review.status === "fulfilled" ? review.value : (before?.reviewRequest ?? null),
    isPartial: failed.length > 0,
  };
}

export interface TaskApprovals {
  plans: Awaited<ReturnType<typeof fetchTaskPlans>>;
  questions: Awaited<ReturnType<typeof fetchTaskQuestions>>;
  todos: Awaited<ReturnType<typeof fetchTaskTodos>>;
  checkpoints: Awaited<ReturnType<typeof fetchTaskCheckpoints>>;
  reviewRequest: Awaited<ReturnType<typeof readReview>>;
  isPartial: boolean;
}
