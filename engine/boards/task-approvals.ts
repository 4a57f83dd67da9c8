/*
 * Mirrors approvals that come up during a run on a task as questions on that task, and carries
 * answers given there back to the held call. The question gets the approval's own id, which is how
 * the two are matched later without a table between them. Events of the approvals open and close
 * the questions; `decide` goes the other way, through `heldCalls`.
 */
import type { Approval, ApprovalEvent } from "../agents/approvals";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { TaskQuestion } from "./decisions";

const options = [
  { value: "approved", label: "Approve" },
  { value: "rejected", label: "Reject" },
] as const;

/** A call that has to wait for leave while an agent works on a task stands on the task too, as a question. */
export class TaskApprovals {
  constructor(private readonly engine: Engine) {
    engine.turns.approvals.listeners.add((event) =>
      event.type === "approval.created" ? this.ask(event.data) : this.end(event.data),
    );
  }

  private ask({ id, trace_id, agent_id, message, tool_name }: Approval): void {
    const { boards, runs, agents, decisions } = this.engine;
    const task = boards.task(runs.get(trace_id)?.task_id ?? "");
    const agent = agents.find(agent_id);
    const title = message ?? `Run ${tool_name}?`;
    // Approvals from a run without a task, or for an unknown agent, put no question here.
    if (task && agent) decisions.ask(task, agent, { title, type: "choice", options: [...options] }, id);
  }

  /** Wherever it was decided. */
  private end({ id, status, decided_by }: Extract<ApprovalEvent, { type: "approval.decided" }>["data"]): void {
    const { decisions } = this.engine;
    const question = decisions.questions.get(id);
    if (question?.status === "pending") decisions.close(question, status, decided_by ?? "Crewline");
  }

  isOne({ id }: TaskQuestion): boolean {
    return this.engine.turns.approvals.get(id) !== undefined;
  }

  async decide({ id }: TaskQuestion, answer: string | undefined, by: Person): Promise<TaskQuestion | undefined> {
    const { turns, decisions } = this.engine;
    // For an unknown approval the left side is undefined, so only an administrator gets past this
    // check.
    if (turns.approvals.get(id)?.principal_id !== by.id && by.role !== "admin")
      throw new Refusal(403, "Whoever started the agent decides this, or an administrator.");
    // Answers arrive as labels: "Approve" becomes "approved" for the held call. Other text, or
    // none, is refused.
    const decision = options.find(({ label }) => label === answer);
    if (!decision) throw new Refusal(400, "Approve it or reject it.");
    await turns.heldCalls.decide(id, decision.value, by.name);
    return decisions.questions.get(id);
  }
}
