import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Occasion, ToolOutcome } from "./agent-mind";
import type { AgentSessions } from "./agent-sessions";
import { type Approval, type Approvals, refusedOutcome } from "./approvals";
import type { Place } from "./channel-stage";

type StartTurn = (place: Place, occasion: Occasion, run: { continues: string }) => unknown;

/** What becomes of tool calls that wait for somebody's word: it comes, it doesn't, or the engine stops meanwhile. */
export class HeldCalls {
  constructor(
    private readonly engine: Engine,
    private readonly approvals: Approvals,
    private readonly sessions: AgentSessions,
    private readonly startTurn: StartTurn,
  ) {}

  /** Carries out a person's decision about a tool call and lets the agent go on. */
  async decide(
    id: string,
    status: "approved" | "rejected",
    by: string,
    scope?: string,
  ): Promise<[Approval, ToolOutcome]> {
    this.expire();
    const { agentControl } = this.engine;
    const agentId = this.approvals.get(id)?.agent_id ?? "";
    if (status === "approved" && agentControl.isHeld(agentId))
      throw new Refusal(409, "A person has control of this agent. Hand it back first.", { code: "run_paused" });
    const approval = this.approvals.decide(id, status, by, scope);
    if (status === "approved") agentControl.giveWord(agentId);
    const outcome = status === "approved" ? await this.approvals.carryOut(approval) : refusedOutcome(approval);
    this.goOn(approval, outcome);
    return [approval, outcome];
  }

  /** Lets the agent go on with what became of its call. */
  goOn(approval: Approval, outcome: ToolOutcome): void {
    if (this.approvals.waiting.settle(approval.id, outcome)) return;
    // It takes up by itself what it was about.
    if (this.engine.flowRuns.lasting().includes(approval.trace_id)) return;
    this.engine.runs.endSteps(approval.trace_id, outcome.result, outcome.isError);
    if (approval.conversation_id) this.engine.chats.keepOutcome(approval, outcome);
    const channel = approval.channel_id ? this.engine.channels.byId(approval.channel_id) : undefined;
    const agent = this.engine.agents.find(approval.agent_id);
    if (this.engine.missions.work.goOn(approval, outcome)) return;
    if (agent) this.engine.taskWork.goOn(approval, agent, outcome);
    if (agent) this.engine.scheduledTasks.goOn(approval, agent, outcome);
    if (channel && agent)
      this.startTurn(
        {
          ...{ channel, agent, parentId: approval.parent_id, startedBy: approval.principal_id },
          scheduledTaskId: approval.task_id,
        },
        { kind: "decision", toolName: approval.tool_name, outcome },
        { continues: approval.trace_id },
      );
  }

  /** Ends those that nobody decided in time. */
  expire(): void {
    const now = new Date().toISOString();
    for (const { id, expires_at } of this.approvals.pending()) {
      if (expires_at > now) continue;
      const approval = this.approvals.decide(id, "expired", null);
      const outcome = refusedOutcome(approval);
      if (this.approvals.waiting.settle(id, outcome) || this.engine.missions.work.goOn(approval, outcome)) continue;
      // Its person is told in the conversation: the page there still waits for a word.
      if (approval.conversation_id && !approval.channel_id) {
        this.engine.chats.keepOutcome(approval, outcome);
        continue;
      }
      this.engine.runs.close(approval.trace_id, "timeout", "timeout");
      this.engine.channelTaskWork.end(approval.trace_id, "Nobody decided in time.", "failed");
      this.sessions.endLeft(approval.trace_id, "", "Nobody decided in time.");
    }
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
