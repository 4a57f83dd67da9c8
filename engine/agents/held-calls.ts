import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { hasEnded } from "../runs/run";
import type { Occasion, ToolOutcome } from "./agent-mind";
import { type Approval, type Approvals, refusedOutcome } from "./approvals";
import type { Place } from "./channel-stage";
import { reportOn } from "./report";

type StartTurn = (place: Place, occasion: Occasion, run: { continues: string }) => unknown;

/** What becomes of tool calls that wait for somebody's word: it comes, it doesn't, or the engine stops meanwhile. */
export class HeldCalls {
  constructor(
    private readonly engine: Engine,
    private readonly approvals: Approvals,
    private readonly startTurn: StartTurn,
  ) {}

  /** Carries out a person's decision about a tool call and lets the agent go on. */
  async decide(
    id: string,
    status: "approved" | "rejected",
    by: string,
    scope?: string,
  ): Promise<[Approval, ToolOutcome]> {
    this.engine.scheduler.noticeTimeSet();
    const asked = this.approvals.get(id);
    if (asked?.status === "pending" && asked.expires_at <= new Date().toISOString()) this.giveUp(id);
    const { agentControl } = this.engine;
    const agentId = asked?.agent_id ?? "";
    if (status === "approved" && agentControl.isHeld(agentId))
      throw new Refusal(409, "A person has control of this agent. Hand it back first.", { code: "run_paused" });
    const approval = this.approvals.decide(id, status, by, scope);
    if (status === "approved") agentControl.giveWord(agentId);
    const outcome = status === "approved" ? await this.approvals.carryOut(approval) : refusedOutcome(approval);
    this.goOn(approval, outcome);
    return [approval, outcome];
  }

  /** Lets the agent go on with what became of its call, so that it can tell of it where it was asked. */
  goOn(approval: Approval, outcome: ToolOutcome): void {
    const { trace_id, tool_name } = approval;
    const { flowRuns, runs, turns } = this.engine;
    if (this.approvals.waiting.settle(approval.id, outcome)) return;
    // It takes up by itself what it was about.
    if (flowRuns.isLasting(trace_id)) return;
    runs.endSteps(trace_id, outcome.result, outcome.isError);
    if (!outcome.approved) turns.sessions.endLeft(trace_id, "", reportOn(tool_name, outcome));
    if (this.sendBack(approval, outcome)) return;
    const run = runs.get(trace_id);
    if (run && !hasEnded(run)) turns.stopRun(trace_id);
  }

  /** Sends the agent back to where it was when the engine was stopped. False when it or the place is gone. */
  private sendBack(approval: Approval, outcome: ToolOutcome): boolean {
    const { agents, channels, chats, missions, scheduledTasks, taskWork } = this.engine;
    const { agent_id, channel_id, conversation_id, parent_id: parentId, principal_id: startedBy } = approval;
    if (conversation_id) {
      chats.keepOutcome(approval, outcome);
      return true;
    }
    if (missions.work.goOn(approval, outcome)) return true;
    const agent = agents.find(agent_id);
    if (!agent) return false;
    if (taskWork.goOn(approval, agent, outcome) || scheduledTasks.goOn(approval, agent, outcome)) return true;
    const channel = channels.byId(channel_id ?? "");
    if (!channel) return false;
    this.startTurn(
      { channel, agent, parentId, startedBy, scheduledTaskId: approval.task_id },
      { kind: "decision", toolName: approval.tool_name, outcome },
      { continues: approval.trace_id },
    );
    return true;
  }

  /** Ends those that nobody decided in time, one by one: hundreds may have been asked for together. */
  async expire(): Promise<void> {
    this.engine.scheduler.noticeTimeSet();
    while (!this.engine.closing.aborted) {
      const overdue = this.approvals.firstOverdue();
      if (!overdue) return;
      this.giveUp(overdue.id);
      await this.engine.line.next("");
    }
  }

  private giveUp(id: string): void {
    const approval = this.approvals.decide(id, "expired", null);
    this.goOn(approval, refusedOutcome(approval));
  }

  /** Those that ran when the engine was stopped: their runs have not gone on since. */
  cutOff(): Approval[] {
    return this.engine.runs
      .underWay()
      .flatMap(({ id }) => this.approvals.ofRun(id))
      .filter((approval) => this.wasCutOff(approval));
  }

  private wasCutOff({ id, status, trace_id }: Approval): boolean {
    const { runs } = this.engine;
    if (status !== "approved" || runs.get(trace_id)?.status !== "waiting") return false;
    return (runs.steps(trace_id).at(-1)?.id ?? id) === id;
  }
}
