/*
 * Keeps the plans, questions, steps and checkpoints that agents put to people, and carries the
 * decisions back. Submitting stores a pending record and notifies people about it. Deciding a plan
 * or a question checks that it is still pending, stores the outcome and then hands the answer on:
 * to a mission that waits for it, to an agent that stands still, or to taskWork, which takes the
 * task up again. Checkpoints and steps are only recorded, with no agent to wake.
 */
import type { Answer, Question } from "../agents/agent-mind";
import { Waiting } from "../agents/waiting";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";
import type { Task } from "./task";

/**
 * The least a record needs for the shared store method: taskId finds the task that the record is
 * filed under.
 */
interface OnTask {
  id: string;
  taskId: string;
}

export interface Plan extends OnTask {
  title: string;
  content: string;
  submittedBy: string;
  /** The agent that waits for the decision. */
  agentId: string;
  submittedAt: string;
  /**
   * Leaves "pending" once. The outcome is stored over the same record, and a second decision is
   * refused with 409.
   */
  status: "pending" | "approved" | "rejected";
  reviewedBy?: string;
  reviewedAt?: string;
  reviewComment?: string;
}

export interface TaskQuestion extends OnTask {
  question: string;
  context?: string;
  askedBy: string;
  agentId: string;
  askedAt: string;
  status: "pending" | "answered";
  /**
   * Labels only. The values behind them are not kept here, so a mission's answer looks them up in
   * what was asked.
   */
  options: string[];
  allowCustomAnswer: boolean;
  /**
   * Just the typed text, undefined where there was none; choices stand in selectedOptions.
   */
  answer?: string;
  selectedOptions: string[];
  answeredBy?: string;
  answeredAt?: string;
}

export interface Todo extends OnTask {
  title: string;
  status: "pending" | "completed" | "skipped";
}

/**
 * One person's say on a checkpoint. A person who votes again replaces their earlier vote, so
 * approverId is unique within approvals.
 */
export interface Vote {
  id: string;
  approverId: string;
  approverName: string;
  status: "approved" | "rejected";
  comment: string;
  timestamp: string;
}

export interface Checkpoint extends OnTask {
  title: string;
  description?: string;
  status: "pending" | "approved" | "rejected";
  /** Whoever is named has to agree; anybody may where nobody is. */
  requiredApprovers: string[];
  approvals: Vote[];
}

/** What agents lay before people while they work on a task. */
export class Decisions {
  readonly plans: Records<Plan>;
  readonly questions: Records<TaskQuestion>;
  readonly todos: Records<Todo>;
  readonly checkpoints: Records<Checkpoint>;
  /** Agents that stand still until somebody has decided. */
  readonly waiting = new Waiting<Answer>();

  constructor(private readonly engine: Engine) {
    const { store } = engine;
    this.plans = recordsOf(store, "board_plan");
    this.questions = recordsOf(store, "board_question");
    this.todos = recordsOf(store, "board_todo");
    this.checkpoints = recordsOf(store, "board_checkpoint");
  }

  submitPlan(task: Task, agent: Agent, title: string, content: string): Plan {
    const plan: Plan = {
      ...{ id: newId("plan"), taskId: task.id, title, content, status: "pending" },
      ...{ submittedBy: agent.name, agentId: agent.id, submittedAt: new Date().toISOString() },
    };
    // The record, the note on the task and the notification belong to one write, so that people
    // aren't asked about a plan that isn't there.
    return this.engine.store.write(() => {
      this.plans.put(task.id, plan);
      this.askFor(task, agent, "plan_submitted", title);
      return plan;
    });
  }

  /**
   * The caller can pass an id of its own, which matters because answer and goOn later find whoever
   * is waiting by the question's id. A question without options always allows a custom answer, or
   * nobody could answer it.
   */
  ask(
    task: Task,
    agent: Agent,
    { title, description, options = [], allow_custom }: Question,
    id = newId("quest"),
  ): TaskQuestion {
    const question: TaskQuestion = {
      ...{ id, taskId: task.id, question: title, context: description, status: "pending" },
      ...{ askedBy: agent.name, agentId: agent.id, askedAt: new Date().toISOString(), selectedOptions: [] },
      options: options.map(({ label }) => label),
      allowCustomAnswer: allow_custom === true || options.length === 0,
    };
    return this.engine.store.write(() => {
      this.questions.put(task.id, question);
      this.askFor(task, agent, "question_asked", title);
      return question;
    });
  }

  /**
   * Shared by plans and questions, and called inside their write, after the record is put.
   */
  private askFor(task: Task, agent: Agent, kind: string, title: string): void {
    const { boards } = this.engine;
    boards.note(task, kind, agent, title);
    boards.notify(task, agent, "approval_request", `${agent.name} waits for an answer: ${title}`);
    boards.tellOfChange(task);
  }

  /**
   * Stores the decision before the agent hears of it, so an agent that goes on finds the plan
   * decided. Approval reaches it as the value "approved", rejection as a skipped question.
   */
  decidePlan(plan: Plan, status: "approved" | "rejected", comment: string, by: Person): Plan {
    if (plan.status !== "pending") throw new Refusal(409, `${plan.reviewedBy ?? "Somebody"} has decided this already.`);
    const now = new Date().toISOString();
    // For a rejection the reason is kept in reviewComment too.
    const decided = { ...plan, status, reviewedBy: by.name, reviewedAt: now, reviewComment: comment || undefined };
    this.store(this.plans, decided, by, `plan_${status}`, plan.title);
    const isApproved = status === "approved";
    this.goOn(
      decided,
      isApproved ? { kind: "value", value: "approved" } : { kind: "skipped" },
      { title: plan.title, type: "choice", options: [{ value: "approved", label: plan.title }] },
      by,
    );
    return decided;
  }

  /**
   * All refusals come before the first write, so a refused answer leaves the question pending. If
   * a mission waits for the question, the answer goes to that mission and goOn is not called.
   */
  answer(question: TaskQuestion, text: string, selectedOptions: string[], by: Person): TaskQuestion {
    if (question.status !== "pending")
      throw new Refusal(409, `${question.answeredBy ?? "Somebody"} has answered this already.`);
    // Choices come first, then the text, with empty parts dropped: "Blue" and "Green" with the
    // text "soon" give "Blue, Green, soon".
    const given = [...selectedOptions, text].filter(Boolean).join(", ");
    if (!given) throw new Refusal(400, "An answer needs some words.");
    const { missions } = this.engine;
    const asking = missions.waitingFor(question.id);
    // The stricter rule holds only while a mission waits. Without one, this method asks nothing
    // about who answers.
    if (asking && asking.mission.owner_id !== by.id && by.role !== "admin")
      throw new Refusal(403, "Whoever began the mission answers this, or an administrator.");
    const answered: TaskQuestion = {
      ...question,
      ...{ status: "answered", answer: text || undefined, selectedOptions },
      ...{ answeredBy: by.name, answeredAt: new Date().toISOString() },
    };
    this.store(this.questions, answered, by, "question_answered", question.question);
    if (asking) {
      // A label is turned back into its value only if the joined answer equals it exactly, as with
      // a single choice and no text. Otherwise the mission gets the joined words themselves.
      const chosen = asking.wait.asked?.options?.find(({ label }) => label === given);
      missions.answer(asking.mission, asking.wait, { kind: "value", value: chosen?.value ?? given }, by);
      return answered;
    }
    this.goOn(answered, { kind: "value", value: given }, { title: question.question, type: "text_input" }, by);
    return answered;
  }

  /** Ends a question that was decided elsewhere. */
  close(question: TaskQuestion, answer: string, answeredBy: string): void {
    // Changes the record and tells the boards, but neither adds a note nor wakes an agent.
    const { boards, store } = this.engine;
    const answeredAt = new Date().toISOString();
    store.write(() => {
      this.questions.put(question.taskId, { ...question, status: "answered", answer, answeredBy, answeredAt });
      boards.tellOfChange(boards.taskOrRefuse(question.taskId));
    });
  }

  /**
   * A single rejection decides at once; approval needs everybody named. With A and B required, A's
   * approval leaves it pending and B's then makes it approved. Where nobody is named, the first
   * approval is enough, since every() holds for an empty list.
   */
  vote(checkpoint: Checkpoint, status: Vote["status"], comment: string, by: Person): Vote {
    if (checkpoint.status !== "pending") throw new Refusal(409, "This checkpoint is decided already.");
    const { requiredApprovers: required, approvals } = checkpoint;
    if (required.length && !required.includes(by.id)) throw new Refusal(403, "Others have to decide this.");
    const now = new Date().toISOString();
    const vote: Vote = { id: newId("vote"), approverId: by.id, approverName: by.name, status, comment, timestamp: now };
    // The earlier vote is taken out first, so a change of mind is counted once and the latest vote
    // stands last.
    const votes = [...approvals.filter(({ approverId }) => approverId !== by.id), vote];
    const agreed = new Set(votes.filter((one) => one.status === "approved").map(({ approverId }) => approverId));
    const isAgreed = status === "approved" && required.every((id) => agreed.has(id));
    const outcome = status === "rejected" ? "rejected" : isAgreed ? "approved" : "pending";
    const decided = { ...checkpoint, status: outcome, approvals: votes } as const;
    this.store(this.checkpoints, decided, by, `checkpoint_${status}`, checkpoint.title);
    return vote;
  }

  endTodo(todo: Todo, status: "completed" | "skipped", by: Person): Todo {
    const ended = { ...todo, status };
    this.store(this.todos, ended, by, `todo_${status}`, todo.title);
    return ended;
  }

  /**
   * Saves any decided record the same way: the whole record replaces the old one, a note names the
   * person, and the boards are told. The task is looked up before the write begins.
   */
  private store<T extends OnTask>(records: Records<T>, record: T, by: Person, kind: string, title: string): void {
    const { boards, store } = this.engine;
    const task = boards.taskOrRefuse(record.taskId);
    store.write(() => {
      records.put(task.id, record);
      boards.note(task, kind, by, title);
      boards.tellOfChange(task);
    });
  }

  /** An agent that could not wait so long takes the task up again. */
  private goOn(asked: OnTask & { agentId: string }, answer: Answer, question: Question, by: Person): void {
    // True means that an agent was still waiting under this id and now has its answer. Going on to
    // taskWork as well would answer it twice.
    if (this.waiting.settle(asked.id, answer)) return;
    this.engine.taskWork.answer(asked.taskId, asked.agentId, by, { kind: "answer", question, answer });
  }
}
