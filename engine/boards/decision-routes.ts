/*
 * Lets people read and decide what agents have laid before them on a task, and ask for or end a
 * review. The lists first resolve the task and read by its own id. The deciding routes load the
 * record, check the body and pass both to Decisions, where the rules about who may decide and when
 * are kept. Review requests go to boards instead and answer with the task as the pages view it.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import type { Records } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { boardRoutes } from "./board-api";
import { taskView } from "./task-view";

/**
 * Blanks are trimmed before the length is checked, and a field that isn't sent counts as empty
 * text, so a decision can be made without a word.
 */
const words = z.string().trim().max(20_000).default("");

/** Plans, questions, steps and checkpoints of a task, and whom it was given to for a review. */
export function registerTaskDecisions(api: Api, engine: Engine): void {
  const { boards, decisions, taskWork } = engine;
  const on = boardRoutes(api, engine.keys);

  // Turns a missing record into a refusal that names its kind, so the methods of Decisions can
  // count on a record that exists.
  function find<T extends { id: string }>(records: Records<T>, id: string, what: string): T {
    const record = records.get(id);
    if (!record) throw notFound(what);
    return record;
  }

  on("GET /api/crewline/plans/task/:id", ({ params }) => decisions.plans.list(boards.taskOrRefuse(params.id).id));
  on("GET /api/crewline/questions/task/:id", ({ params }) =>
    decisions.questions.list(boards.taskOrRefuse(params.id).id),
  );
  on("GET /api/crewline/todos/task/:id", ({ params }) => decisions.todos.list(boards.taskOrRefuse(params.id).id));
  on("GET /api/crewline/checkpoints/task/:id", ({ params }) =>
    decisions.checkpoints.list(boards.taskOrRefuse(params.id).id),
  );

  on("POST /api/crewline/plans/:id/approve", ({ person, params, body }) =>
    decisions.decidePlan(
      find(decisions.plans, params.id, "plan"),
      "approved",
      body({ reviewComment: words }).reviewComment,
      person,
    ),
  );
  on("POST /api/crewline/plans/:id/reject", ({ person, params, body }) =>
    decisions.decidePlan(
      find(decisions.plans, params.id, "plan"),
      "rejected",
      body({ rejectionReason: words }).rejectionReason,
      person,
    ),
  );

  on("POST /api/crewline/questions/:id/answer", ({ person, params, body }) => {
    const { answer, selectedOptions } = body({
      answer: words,
      selectedOptions: z.array(z.string().max(1000)).max(100).default([]),
    });
    const question = find(decisions.questions, params.id, "question");
    // An approval takes just the first selected option, which is undefined where none was sent.
    // The typed text goes only to decisions.answer.
    return taskWork.approvals.isOne(question)
      ? taskWork.approvals.decide(question, selectedOptions[0], person)
      : decisions.answer(question, answer, selectedOptions, person);
  });

  on("POST /api/crewline/todos/:id/complete", ({ person, params }) =>
    decisions.endTodo(find(decisions.todos, params.id, "step"), "completed", person),
  );
  on("POST /api/crewline/todos/:id/skip", ({ person, params }) =>
    decisions.endTodo(find(decisions.todos, params.id, "step"), "skipped", person),
  );

  on("POST /api/crewline/checkpoints/:id/approvals", ({ person, params, body }) => {
    const { status, comment } = body({ status: z.enum(["approved", "rejected"]), comment: words });
    return decisions.vote(find(decisions.checkpoints, params.id, "checkpoint"), status, comment, person);
  });

  on("POST /api/crewline/tasks/:id/review-request", ({ person, params, body }) => {
    const { reviewerAgentId, note } = body({ reviewerAgentId: z.string().min(1).max(64), note: words });
    // Despite the field's name the id has to be a person's; any other gets a 400 before the task
    // is touched.
    if (!engine.people.byId(reviewerAgentId)) throw new Refusal(400, "Only a person can review a task.");
    const requestedAt = new Date().toISOString();
    // The time and the asker's name are set here, not taken from the body. An empty note is left
    // undefined.
    const request = { reviewerAgentId, requestedBy: person.name, requestedAt, note: note || undefined };
    return { task: taskView(engine, boards.requestReview(params.id, request, person)) };
  });

  on("POST /api/crewline/tasks/:id/review-resolve", ({ person, params, body }) => {
    const { resolution } = body({ resolution: z.enum(["approved", "commented", "withdrawn"]) });
    return { task: taskView(engine, boards.resolveReview(params.id, resolution, person)) };
  });
}
