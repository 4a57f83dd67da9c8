import type { Answer, Question, ToolOutcome } from "../agents/agent-mind";
import type { Approval } from "../agents/approvals";
import type { LiveRun } from "../agents/live-run";
import { QuietStage } from "../agents/quiet-work";
import { newId } from "../core/ids";
import type { ArtifactKind } from "../files/artifacts";
import type { Settled } from "./mission";

/** A decision of the evening may come in the morning, and one of Friday on Monday. */
const minutesToDecide = 7 * 24 * 60;

export const callStep = (toolName: string, args: Record<string, unknown>): string =>
  `${toolName} ${JSON.stringify(args)}`;
export const askStep = ({ title }: Question): string => `ask ${title}`;

/** What the mission does for a task that is being worked on. */
export interface TaskDesk {
  /** What came of earlier attempts, in its order. */
  settled: readonly Settled[];
  settle(entry: Settled): void;
  /** Tells the mission's person that a decision is needed. */
  onApproval(approval: Approval): void;
  ask(question: Question): Promise<Answer>;
}

/**
 * A task of a mission as the stage of a run. Its people answer whenever they come. What was done or answered before the
 * engine was stopped is given again instead of being done again.
 */
export class MissionStage extends QuietStage {
  private readonly left: Settled[];

  constructor(
    run: LiveRun,
    private readonly desk: TaskDesk,
  ) {
    super(run);
    this.left = [...desk.settled];
  }

  private before<T extends Settled["outcome"]>(step: string, is: (outcome: Settled["outcome"]) => outcome is T) {
    const at = this.left.findIndex((entry) => entry.step === step && is(entry.outcome));
    const [entry] = at < 0 ? [] : this.left.splice(at, 1);
    return entry && is(entry.outcome) ? entry.outcome : undefined;
  }

  override async callTool(toolName: string, args: Record<string, unknown>): Promise<ToolOutcome> {
    const step = callStep(toolName, args);
    const known = this.before(step, (outcome) => typeof outcome === "object" && "approved" in outcome);
    if (known) return known;
    const { onApproval } = this.desk;
    const outcome = await this.run.callTool(toolName, args, newId("call"), { onApproval, minutes: minutesToDecide });
    this.desk.settle({ step, outcome });
    return outcome;
  }

  override async ask(question: Question): Promise<Answer> {
    const step = askStep(question);
    return (
      this.before(step, (outcome) => typeof outcome === "object" && "kind" in outcome) ??
      (await this.desk.ask(question))
    );
  }

  override saveFile(file: { title: string; kind: ArtifactKind; content: string }): string {
    const step = `file ${file.title}`;
    const known = this.before(step, (outcome) => typeof outcome === "string");
    if (known) return known;
    const id = this.run.saveFile(file);
    this.desk.settle({ step, outcome: id });
    return id;
  }

  /** What was thought before need not be thought again. */
  override async pause(ms: number): Promise<void> {
    if (this.left.length === 0) await this.run.pause(ms);
  }
}
