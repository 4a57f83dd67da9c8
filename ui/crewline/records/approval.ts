/*
 * Turns what the service sends about plans, questions, checkpoints and reviews into records of a
 * fixed shape. Each parser wraps the value in Fields, which accepts camelCase and snake_case
 * names, and puts defaults in place of some absent members. An absent id mostly becomes an empty
 * text instead of an error, so a caller that has to address a record must check it first. The
 * parsers share no state, and the exported types follow from what they return.
 */
import { Fields } from "./fields";

/** What an agent means to do, for somebody to agree to. */
export type CrewlinePlan = ReturnType<typeof parseCrewlinePlan>;

/**
 * A plan without a status counts as pending and one without a count as never revised: { id: 4 }
 * gives id "4", status "pending" and revisionCount 0.
 */
export function parseCrewlinePlan(value: unknown) {
  const plan = new Fields(value);
  return {
    id: plan.text("id") ?? "",
    taskId: plan.text("taskId"),
    title: plan.text("title"),
    content: plan.text("content"),
    submittedBy: plan.text("submittedBy"),
    submittedByType: plan.text("submittedByType"),
    submittedAt: plan.text("submittedAt"),
    status: plan.text("status") ?? "pending",
    reviewedBy: plan.text("reviewedBy"),
    reviewedAt: plan.text("reviewedAt"),
    reviewComment: plan.text("reviewComment"),
    revisionCount: plan.number("revisionCount") ?? 0,
  };
}

export type CrewlineQuestion = ReturnType<typeof parseCrewlineQuestion>;

/**
 * Options end up as plain texts. Of { label: "Yes", value: "y" } only "Yes" is kept, { value: "y"
 * } gives "y", and an entry with neither is dropped.
 */
export function parseCrewlineQuestion(value: unknown) {
  const question = new Fields(value);
  return {
    id: question.text("id") ?? "",
    taskId: question.text("taskId"),
    question: question.text("question") ?? "",
    context: question.text("context"),
    askedBy: question.text("askedBy"),
    askedAt: question.text("askedAt"),
    status: question.text("status") ?? "pending",
    priority: question.text("priority"),
    questionType: question.text("questionType"),
    options: question.labels("options", "label", "value") ?? [],
    allowCustomAnswer: question.flag("allowCustomAnswer"),
    answer: question.text("answer"),
    selectedOptions: question.labels("selectedOptions", "label", "value") ?? [],
    answeredBy: question.text("answeredBy"),
    answeredAt: question.text("answeredAt"),
  };
}

/** A step of a plan. */
export type CrewlineTodo = ReturnType<typeof parseCrewlineTodo>;

/**
 * The order is only read here, not applied: "2" becomes 2, and a step without one gets 0.
 */
export function parseCrewlineTodo(value: unknown) {
  const todo = new Fields(value);
  return {
    id: todo.text("id") ?? "",
    taskId: todo.text("taskId"),
    planId: todo.text("planId"),
    title: todo.text("title") ?? "Untitled",
    description: todo.text("description"),
    status: todo.text("status") ?? "pending",
    priority: todo.text("priority"),
    order: todo.number("order") ?? 0,
    category: todo.text("category"),
  };
}

/** A point that several people may have to agree to. */
export type CrewlineCheckpoint = ReturnType<typeof parseCrewlineCheckpoint>;

/**
 * Unlike the single approvals, the checkpoint gets no default status. Approver ids are read as
 * text on both sides, so 12 in requiredApprovers matches an approverId of "12".
 */
export function parseCrewlineCheckpoint(value: unknown) {
  const checkpoint = new Fields(value);
  return {
    id: checkpoint.text("id") ?? "",
    title: checkpoint.text("title"),
    description: checkpoint.text("description"),
    status: checkpoint.text("status"),
    createdAt: checkpoint.text("createdAt"),
    requiredApprovers: checkpoint.ids("requiredApprovers") ?? [],
    approvals: (checkpoint.list("approvals") ?? []).flatMap((entry) => {
      const approval = new Fields(entry);
      const id = approval.text("id");
      // An approval without an id is left out, so the list can be shorter than the one that was
      // sent.
      if (!id) return [];
      return [
        {
          id,
          approverId: approval.text("approverId"),
          approverName: approval.text("approverName"),
          status: approval.text("status") ?? "pending",
          comment: approval.text("comment"),
          timestamp: approval.text("timestamp", "createdAt"),
        },
      ];
    }),
  };
}

export type CrewlineReviewRequest = NonNullable<ReturnType<typeof parseReviewRequest>>;

/**
 * A request exists only where a reviewer is named; without one the other members are ignored and
 * the result is undefined.
 */
export function parseReviewRequest(value: unknown) {
  const request = new Fields(value);
  const reviewerAgentId = request.text("reviewerAgentId");
  if (!reviewerAgentId) return undefined;
  return {
    reviewerAgentId,
    requestedBy: request.text("requestedBy") ?? null,
    requestedAt: request.text("requestedAt"),
    note: request.text("note"),
  };
}
