/*
 * Gives administrators the tool calls that wait for leave: to list, to follow as they change, and
 * to decide. The reading routes go straight to the approvals that the turns hold and strip each
 * record on its way out. Both deciding routes share one function, which hands over to the held
 * calls and answers with what comes back.
 */
import { z } from "zod";
import { type AdminCall, type Api, bearerOf } from "../core/api";
import { once } from "../core/once";
import { limit } from "../core/paging";
import { notFound } from "../core/refusal";
import { isExpired } from "../core/tokens";
import type { Engine } from "../engine";
import type { Approval } from "./approvals";

/**
 * Without a status the field stays undefined, and `list` then falls back to null, the same as for
 * "all": both give every status.
 */
const status = z
  .string()
  .optional()
  .transform((name) => (name === "all" ? null : name));

/**
 * Takes three fields out and passes on the rest, so a new field of `Approval` goes out to
 * administrators unless it is named here.
 */
const shown = ({ agent_slug: _, parent_id: _parent, principal_id: _principal, ...approval }: Approval) => approval;

export function registerApprovals(api: Api, engine: Engine): void {
  const { approvals } = engine.turns;

  api.admin("GET /api/admin/approvals", ({ query }) => {
    return { approvals: approvals.list(query({ status, limit: limit(50, 200) })).map(shown) };
  });

  api.admin("GET /api/admin/approvals/agent/:agent", ({ params, query }) => {
    const agent = engine.agents.find(params.agent);
    if (!agent) throw notFound("agent");
    // No limit is passed, so the 1000 that `list` has as its default holds.
    return { approvals: approvals.list({ ...query({ status }), agentId: agent.id }).map(shown) };
  });

  api.admin("GET /api/admin/approvals/stream", ({ person, request, reply }) => {
    const stream = engine.openLasting(reply, person);
    // Read once, when the stream opens, but its end is checked with each event. A stream without a
    // person therefore closes at the first event after its token ran out, not at that moment.
    const token = engine.tokens.read(bearerOf(request));
    const listener: Parameters<typeof approvals.listeners.add>[0] = (event) => {
      // A person's rights end it when they end; behind the administrator's secret nobody stands.
      if (!person && (!token || isExpired(token))) return stream.end({ type: "heartbeat", reconnect: true });
      // A decided event has only four fields, none of which `shown` would remove.
      stream.send(event.type === "approval.created" ? { ...event, data: shown(event.data) } : event);
    };
    approvals.listeners.add(listener);
    // Otherwise the set would keep the listener, and the stream with it, after the connection is
    // gone.
    stream.onClose(() => approvals.listeners.delete(listener));
    return reply;
  });

  api.admin("GET /api/admin/approvals/:id", ({ params }) => {
    const approval = approvals.get(params.id);
    if (!approval) throw notFound("approval");
    return { approval: shown(approval) };
  });

  // In here `status` is the decision, not the query field of the same name above.
  const decide = (call: AdminCall, id: string, status: "approved" | "rejected") => {
    const { decision_scope: scope } = call.body({
      decision_scope: z.enum(["once", "always_tool", "always_task"]).nullish(),
    });
    const by = call.person?.name ?? "Administrator";
    return once(engine.keys, call, call.person?.id ?? "admin", [status, scope ?? null], async () => {
      const [approval, outcome] = await engine.turns.heldCalls.decide(id, status, by, scope ?? undefined);
      // A rejection leaves `tool_result` out.
      return { status, decided_at: approval.decided_at, ...(status === "approved" && { tool_result: outcome.result }) };
    });
  };
  api.admin("POST /api/admin/approvals/:id/approve", (call) => decide(call, call.params.id, "approved"));
  api.admin("POST /api/admin/approvals/:id/reject", (call) => decide(call, call.params.id, "rejected"));
}
