/*
 * Keeps a record of each tool call that needs a person's leave, and runs it from that record.
 * `isNeeded` tells whether to ask, `request` stores a pending record, `decide` replaces it with a
 * final one, and `carryOut` makes the call. Decided records pile up beside the few that wait, so
 * the searches name the index they use. A change is stored in the same write that tells pages of
 * it, while listeners are left to `store.after`.
 */
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { targetOf } from "../schedules/task-grants";
import type { ToolOutcome } from "./agent-mind";
import { type Caller, runTool, tools, usedBy } from "./tools";
import { Waiting } from "./waiting";

/**
 * Stored as JSON, whose fields the queries here read by name. Renaming one such as `status` or
 * `expires_at` would hide the records already stored from those searches.
 */
export interface Approval {
  id: string;
  tool_call_id: string;
  channel_id: string | null;
  parent_id: string | null;
  /** The conversation with an agent; pages know the call by this and by `tool_call_id`. */
  session_id?: string;
  conversation_id?: string;
  /** In whose name the call runs. */
  principal_id: string | null;
  trace_id: string;
  /** The scheduled task of a channel whose run asks. */
  task_id?: string;
  /** The workflow whose run asks. */
  flow_id?: string;
  /**
   * Inline for a call from a conversation, inbox for one without.
   */
  visibility: "inline" | "inbox";
  status: "pending" | "approved" | "rejected" | "expired" | "cancelled";
  tool_name: string;
  message: string | null;
  tool_args: Record<string, unknown>;
  agent_id: string;
  agent_name: string;
  agent_slug: string;
  on_behalf_of_label: string | null;
  actor_type: "user" | null;
  scope_label: string;
  action_location: string;
  resolved_call: object | null;
  decision_scopes: string[];
  step_context: object;
  created_at: string;
  /**
   * Always written by `toISOString`, so that comparing two as text also compares them as times.
   */
  expires_at: string;
  decided_at: string | null;
  decided_by: string | null;
  decision_scope: string | null;
}

/**
 * A status or agent that is null or left out doesn't narrow the search.
 */
interface Wanted {
  status?: string | null;
  agentId?: string | null;
  limit?: number;
}

export type ApprovalEvent =
  | { type: "approval.created"; data: Approval }
  | { type: "approval.decided"; data: Pick<Approval, "id" | "status" | "decided_by" | "decided_at"> };

/**
 * Stands in for the result of a call that did not run: an expired one gives "This call was
 * expired."
 */
export const refusedOutcome = ({ status }: Approval): ToolOutcome => ({
  approved: false,
  result: `This call was ${status}.`,
  isError: true,
});

/** In bytes. Pages get all that waits at once. */
const mostWaiting = 4 * 2 ** 20;

/**
 * `pendingIn` searches by this value, so whatever stores an approval has to file it under the same
 * one.
 */
const placeOf = ({ channel_id, conversation_id }: Approval) => channel_id ?? conversation_id ?? "";

/** Tool calls that wait for a person's decision. */
export class Approvals {
  readonly waiting = new Waiting<ToolOutcome>();
  readonly listeners = new Set<(event: ApprovalEvent) => void>();
  private readonly all: Records<Approval>;
  /**
   * Only whether an id exists counts. It joins the agent with what `usedBy` makes of the tool and
   * its arguments.
   */
  private readonly always: Records<{ id: string }>;

  constructor(private readonly engine: Engine) {
    this.all = recordsOf(engine.store, "approval");
    this.always = recordsOf(engine.store, "always_approved");
    engine.scheduler.onTimeSet((ms) => this.putOff(ms));
  }

  /** People have the whole time to decide, also when the time of day is set meanwhile. */
  private putOff(ms: number): void {
    // `firstOverdue` compares with the time of day, so the ends have to move along with it. One
    // write moves them all together.
    this.engine.store.write(() => {
      for (const approval of this.pending()) {
        // With the clock set two hours forward, `ms` is 7,200,000 and an end at 13:00 becomes
        // 15:00.
        const moved = { ...approval, expires_at: new Date(Date.parse(approval.expires_at) + ms).toISOString() };
        this.all.put(placeOf(moved), moved);
        // Whichever state the pages know, it is an older one.
        this.tellOfChange(moved, 0);
      }
    });
  }

  get(id: string): Approval | undefined {
    return this.all.get(id);
  }

  /**
   * `sql` is what follows the table name and goes in as it is; whatever varies belongs in
   * `values`. Each result is parsed anew, so changing one changes nothing stored.
   */
  private read(sql: string, values: Record<string, string | number | null>): Approval[] {
    return this.engine.store
      .all<{ data: string }>(`SELECT data FROM records ${sql}`, values)
      .map(({ data }): Approval => JSON.parse(data));
  }

  /** Newest first. Decided ones are kept for good and become many, so there is a short way to those that still wait. */
  list({ status = null, agentId = null, limit = 1000 }: Wanted): Approval[] {
    // SQLite refuses a statement whose `INDEXED BY` it can't follow, instead of quietly reading
    // all records. A change to these conditions must therefore still fit the index.
    const wanted = status
      ? "INDEXED BY approvals_by_status WHERE kind = 'approval' AND data ->> 'status' = :status"
      : "INDEXED BY approvals WHERE kind = 'approval'";
    return this.read(
      `${wanted} AND (:agentId IS NULL OR data ->> 'agent_id' = :agentId) ORDER BY position DESC, id DESC LIMIT :limit`,
      { status, agentId, limit },
    );
  }

  pending(): Approval[] {
    // To SQLite a negative limit means none. With the default of 1000, `putOff` would miss
    // whatever waits beyond that.
    return this.list({ status: "pending", limit: -1 });
  }

  /**
   * Only `value` is bound, to the question mark in `condition`. The condition becomes part of the
   * SQL, so it must be fixed text from the code.
   */
  private findPending(index: string, condition: string, value: string): Approval[] {
    return this.all.find(index, `data ->> 'status' = 'pending' AND ${condition}`, value);
  }

  /** Of those that nobody has decided in time, the one whose time ended first. */
  firstOverdue(): Approval | undefined {
    // An approval counts as overdue from the very millisecond of its end. Undefined means that
    // none is.
    return this.read(
      `INDEXED BY approvals_by_end WHERE kind = 'approval' AND data ->> 'status' = 'pending'
       AND data ->> 'expires_at' <= :now ORDER BY data ->> 'expires_at' LIMIT 1`,
      { now: new Date().toISOString() },
    )[0];
  }

  /** Oldest first. */
  ofRun(id: string): Approval[] {
    return this.read(
      "INDEXED BY approvals_of_run WHERE kind = 'approval' AND data ->> 'trace_id' = :id ORDER BY position, id",
      { id },
    );
  }

  /** Those of a channel or conversation, oldest first. */
  pendingIn(placeId: string): Approval[] {
    return this.findPending("waiting_approvals", "scope = ?", placeId);
  }

  /** That of a tool call, by the run that makes it. */
  ofCall(runId: string, callId: string): Approval | undefined {
    // Should a run have several approvals with the same call id, the newest counts, as `ofRun`
    // gives the oldest first.
    return this.ofRun(runId).findLast(({ tool_call_id }) => tool_call_id === callId);
  }

  /** Those that a person's own wishes led to, oldest first. */
  pendingOf(personId: string): Approval[] {
    return this.findPending("approvals_of_person", "data ->> 'principal_id' = ?", personId);
  }

  /**
   * Whether so much waits already of what a person's wishes led to. What nobody wished for counts by its workflow: long
   * messages that set off one would else have all others fail.
   */
  areTooMany({ startedBy, flowId }: Pick<Caller, "startedBy" | "flowId">): boolean {
    // `IS` also matches null with null. For a person, what waits from all workflows is added up;
    // without one, only what has the same `flowId`, or none. The sum of no rows is null, which
    // counts as 0 below.
    const { size } = this.engine.store.get<{ size: number | null }>(
      `SELECT sum(octet_length(data)) AS size FROM records INDEXED BY approvals_of_person
       WHERE kind = 'approval' AND data ->> 'status' = 'pending' AND data ->> 'principal_id' IS :startedBy
         AND (:startedBy IS NOT NULL OR data ->> 'flow_id' IS :flowId)`,
      { startedBy, flowId: flowId ?? null },
    ) ?? { size: 0 };
    // The call about to be made isn't in the sum. With exactly 4,194,304 bytes waiting, one more
    // may still be asked for.
    return (size ?? 0) > mostWaiting;
  }

  /**
   * The id must be put together just as in `decide`, or a lasting permission would be stored and
   * never found.
   */
  isNeeded(agentId: string, toolName: string, args: Record<string, unknown>): boolean {
    return (tools[toolName]?.needsApproval ?? false) && !this.always.get(`${agentId}.${usedBy(toolName, args)}`);
  }

  request(
    { agent, startedBy, channelId, parentId, conversationId, traceId, scheduledTaskId, flowId }: Caller,
    toolName: string,
    args: Record<string, unknown>,
    callId: string,
    { createdAt = Date.now(), minutes = 60 } = {},
  ): Approval {
    // The name may be missing from `tools`; the record then gets "external" as its scope and
    // location, and no message.
    const tool = tools[toolName];
    const call = tool?.call ? { kind: "http", ...tool.call } : null;
    // Leave for the whole task is offered only if a scheduled task asks, the tool isn't
    // destructive and the arguments have a target.
    const isForTask = scheduledTaskId && tool?.scope !== "destructive" && targetOf(args);
    // Null if nobody started the run or the person is no longer found, and `actor_type` is then
    // null too.
    const onBehalfOf = startedBy ? (this.engine.people.byId(startedBy)?.name ?? null) : null;
    // With the default 60 minutes, a call asked for at 10:00 ends at 11:00. A given `createdAt`
    // moves both times, and the place in the lists as well.
    const approval: Approval = {
      id: newId("apr"),
      tool_call_id: callId,
      channel_id: channelId,
      parent_id: parentId,
      ...(conversationId && { session_id: conversationId, conversation_id: conversationId }),
      principal_id: startedBy,
      trace_id: traceId,
      ...(scheduledTaskId && { task_id: scheduledTaskId }),
      ...(flowId && { flow_id: flowId }),
      visibility: conversationId ? "inline" : "inbox",
      status: "pending",
      tool_name: toolName,
      message: tool?.describe?.(args) ?? null,
      tool_args: args,
      agent_id: agent.id,
      agent_name: agent.name,
      agent_slug: agent.slug,
      on_behalf_of_label: onBehalfOf,
      actor_type: onBehalfOf ? "user" : null,
      scope_label: tool?.scope ?? "external",
      action_location: tool?.location ?? "external",
      resolved_call: call,
      decision_scopes: ["once", "always_tool", ...(isForTask ? ["always_task"] : [])],
      step_context: { scope_label: tool?.scope ?? "external", resolved_call: call },
      created_at: new Date(createdAt).toISOString(),
      expires_at: new Date(createdAt + minutes * 60_000).toISOString(),
      decided_at: null,
      decided_by: null,
      decision_scope: null,
    };
    this.engine.store.write(() => {
      // The time of creation is the position by which the lists are ordered.
      this.all.put(placeOf(approval), approval, approval.created_at);
      if (channelId)
        this.engine.hub.publish(channelId, {
          type: "approval_pending",
          approvalId: approval.id,
          agentSlug: approval.agent_slug,
        });
      this.tellOfChange(approval);
      this.tellListeners({ type: "approval.created", data: approval });
    });
    return approval;
  }

  /** Stores a decision; it is final. Running the call comes after it. */
  decide(id: string, status: Exclude<Approval["status"], "pending">, by: string | null, scope?: string): Approval {
    // All checks come before the write, so a refused decision changes nothing. Since only a
    // pending call gets past them, a second decision is turned down with 409.
    const approval = this.all.get(id);
    if (!approval) throw new Refusal(404, "pending approval request not found");
    if (approval.status !== "pending") throw new Refusal(409, "This was decided already.");
    // The scope matters only for an approval. A rejection ignores it and stores null.
    if (status === "approved" && scope && !approval.decision_scopes.includes(scope))
      throw new Refusal(400, "This call can't be allowed so broadly.");
    const decided: Approval = {
      ...approval,
      status,
      decided_by: by,
      decided_at: new Date().toISOString(),
      decision_scope: status === "approved" ? (scope ?? "once") : null,
    };
    // The decision and any lasting permission belong in one write, so that neither is stored
    // without the other.
    this.engine.store.write(() => {
      this.all.put(placeOf(decided), decided);
      // From now on `isNeeded` is false for this agent wherever `usedBy` gives the same.
      if (decided.decision_scope === "always_tool")
        this.always.put(decided.agent_id, {
          id: `${decided.agent_id}.${usedBy(decided.tool_name, decided.tool_args)}`,
        });
      // `request` offers this scope only together with a `task_id`.
      if (decided.decision_scope === "always_task" && decided.task_id)
        this.engine.scheduledTasks.grants.add(decided.task_id, decided);
      if (decided.channel_id)
        this.engine.hub.publish(decided.channel_id, { type: "approval_resolved", approvalId: id });
      this.tellOfChange(decided);
      const { decided_by, decided_at } = decided;
      this.tellListeners({ type: "approval.decided", data: { id, status, decided_by, decided_at } });
    });
    return decided;
  }

  /** Runs the call of an approval, in the name of whoever it was asked for. */
  async carryOut(approval: Approval): Promise<ToolOutcome> {
    // Doesn't look at the status, so the approval must have been decided before. The agent is
    // looked up anew because it may have been removed while the call waited.
    const agent = this.engine.agents.find(approval.agent_id);
    if (!agent) return { approved: true, result: "This agent is gone.", isError: true };
    return runTool(this.engine, approval.tool_name, approval.tool_args, {
      agent,
      startedBy: approval.principal_id,
      channelId: approval.channel_id,
      parentId: approval.parent_id,
      conversationId: approval.conversation_id ?? null,
      traceId: approval.trace_id,
    });
  }

  private tellListeners(event: ApprovalEvent): void {
    // Keeps listeners from running in the middle of the write that both callers are in.
    this.engine.store.after(() => {
      for (const listener of this.listeners) listener(event);
    });
  }

  /**
   * The version is the time of the latest step in milliseconds, so a decision normally has a
   * higher one than the request before it.
   */
  private tellOfChange(approval: Approval, version = Date.parse(approval.decided_at ?? approval.created_at)): void {
    const members = approval.channel_id && this.engine.channels.members(approval.channel_id);
    // In a channel all members are told, otherwise only the person in whose name the call runs. If
    // that is null, only administrators hear of it.
    const concerned = new Set(members ? members.map(({ member_id }) => member_id) : [approval.principal_id]);
    this.engine.hub.tellPeople((userId) => concerned.has(userId) || this.engine.people.byId(userId)?.role === "admin", {
      type: "work_object.invalidate",
      entity_type: "approval",
      id: approval.id,
      version,
    });
  }
}
