import { type Answer, type Question, type SessionPlan, takeStep } from "../agents/agent-mind";
import type { LiveRun } from "../agents/live-run";
import { QuietStage } from "../agents/quiet-work";
import { newId } from "../core/ids";
import type { Decisions, Todo } from "./decisions";
import type { Task } from "./task";

/** A task as the stage of a run: questions and plans stand on the task until somebody answers. */
export class TaskStage extends QuietStage {
  constructor(
    run: LiveRun,
    private readonly task: Task,
    private readonly decisions: Decisions,
  ) {
    super(run);
  }

  private wait(id: string): Promise<Answer> {
    return this.run.waitForPerson("awaiting_input", { id, kind: "step", step_type: "ask_user" }, () =>
      this.decisions.waiting.wait(id, this.signal),
    );
  }

  override ask(question: Question): Promise<Answer> {
    return this.wait(this.decisions.ask(this.task, this.run.origin.agent, question).id);
  }

  override async runSession(plan: SessionPlan): Promise<"completed" | "cancelled"> {
    // Steps titled "Draft" and "Send" become "1. Draft" and "2. Send" on lines of their own; an
    // empty description leaves no blank lines above them.
    const steps = plan.steps.map(({ title }, at) => `${at + 1}. ${title}`).join("\n");
    const content = [plan.description, steps].filter(Boolean).join("\n\n");
    const { id } = this.decisions.submitPlan(this.task, this.run.origin.agent, plan.title, content);
    const decision = await this.wait(id);
    if (decision.kind === "skipped") return "cancelled";
    const todos = plan.steps.map(
      ({ title }): Todo => ({ id: newId("todo"), taskId: this.task.id, title, status: "pending" }),
    );
    for (const todo of todos) this.decisions.todos.put(this.task.id, todo);
    this.run.setPlan(todos.map(({ title }) => title));
    for (const [index, step] of plan.steps.entries()) {
      const todo = todos[index];
      this.run.planStep(index, "running");
      await takeStep(this, step);
      this.run.planStep(index, "done");
      // Somebody may have crossed it out meanwhile.
      if (todo && this.decisions.todos.get(todo.id)?.status === "pending")
        this.decisions.todos.put(this.task.id, { ...todo, status: "completed" });
    }
    return "completed";
  }
}
