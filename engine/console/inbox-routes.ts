/*
 * Gathers what waits for a decision into one list for administrators: approvals of tool calls,
 * questions from channels and from flow runs, tasks in review and proposed agents. Nothing is
 * stored for the inbox itself; each request reads the sources again and gives their entries one
 * shape. An entry therefore goes when its source no longer reports it. Only questions from
 * channels are answered here.
 */
import { z } from "zod";
import type { OpenQuestion } from "../agents/questions";
import type { Api } from "../core/api";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { tasksInReview } from "../tools/task-routes";
import { pendingProposals } from "./proposals";

interface InboxItem {
  /**
   * The id from the source, except for a proposal, which gets the prefix "inbox_" and carries its
   * own id in origin.
   */
  id: string;
  type: "approval" | "awaiting_input" | "channel_ask" | "review" | "bot_draft";
  agent_id: string | null;
  agent_name: string | null;
  title: string;
  question?: string | null;
  created_at: string;
  expires_at?: string | null;
  origin: Record<string, string>;
  allowed_actions: string[];
}

/**
 * Listed so that the counts name each type, with 0 for those of which nothing waits.
 */
const kinds: InboxItem["type"][] = ["approval", "awaiting_input", "channel_ask", "review", "bot_draft"];

/** Calls can be looked at whole before they are decided. */
const beginningOf = (text: string) => (text.length > 1000 ? `${text.slice(0, 999)}…` : text);

/** All that waits for an administrator, from wherever it comes. */
export function registerInbox(api: Api, engine: Engine): void {
  const { agents, channels, store, turns } = engine;

  // Gives "" both without a channel and for one that cannot be found, as origin holds only
  // strings.
  const channelSlug = (id: string | null) => (id && channels.byId(id)?.slug) || "";
  // Questions without a channel are left out. The answer route uses this list too, so it cannot
  // answer them either.
  const inChannels = (): OpenQuestion[] => turns.questions.list().filter(({ channelId }) => channelId !== null);

  // The long message of an approval is cut to 999 characters and an ellipsis. A task names an
  // agent only if it is assigned to one; given to a person, it has a null agent and drops out when
  // the inbox is filtered by agent. A flow that cannot be found is titled "Workflow".
  const items = (): InboxItem[] => [
    ...turns.approvals.pending().map(
      (approval): InboxItem => ({
        id: approval.id,
        type: "approval",
        agent_id: approval.agent_id,
        agent_name: approval.agent_name,
        title: approval.tool_name,
        question: approval.message && beginningOf(approval.message),
        created_at: approval.created_at,
        expires_at: approval.expires_at,
        origin: {
          trace_id: approval.trace_id,
          ...(approval.conversation_id && { conversation_id: approval.conversation_id }),
        },
        allowed_actions: ["approve"],
      }),
    ),
    ...inChannels().map(
      (question): InboxItem => ({
        id: question.id,
        type: "channel_ask",
        agent_id: question.agentId,
        agent_name: question.agentName,
        title: question.payload.title,
        question: question.payload.description ?? null,
        created_at: question.createdAt,
        origin: { request_id: question.id, channel_slug: channelSlug(question.channelId) },
        allowed_actions: ["answer"],
      }),
    ),
    ...engine.flowRuns.questions().map(
      ({ id, run_id, agent_id, flow_id, question, asked_at }): InboxItem => ({
        ...{ id, type: "awaiting_input", agent_id, agent_name: agents.find(agent_id)?.name ?? null },
        ...{ title: engine.flows.get(flow_id)?.name ?? "Workflow", question, created_at: asked_at },
        ...{ origin: { trace_id: run_id }, allowed_actions: ["answer"] },
      }),
    ),
    ...tasksInReview(store).map(
      (task): InboxItem => ({
        id: task.id,
        type: "review",
        agent_id: task.assigned_type === "agent" ? task.assigned_to : null,
        agent_name: task.assigned_type === "agent" ? task.assigned_name : null,
        title: task.title,
        question: task.result,
        created_at: task.created_at,
        origin: { channel_slug: channelSlug(task.channel_id) },
        allowed_actions: ["accept"],
      }),
    ),
    ...pendingProposals(store).map(
      (proposal): InboxItem => ({
        id: `inbox_${proposal.id}`,
        type: "bot_draft",
        agent_id: proposal.proposed_by_agent_id,
        agent_name: agents.find(proposal.proposed_by_agent_id ?? "")?.name ?? null,
        title: proposal.name,
        question: proposal.description,
        created_at: proposal.created_at,
        expires_at: proposal.expires_at,
        origin: { proposal_id: proposal.id },
        allowed_actions: ["open_draft"],
      }),
    ),
  ];

  api.admin("GET /api/admin/inbox", ({ query }) => {
    const { include, agent } = query({ include: z.string().optional(), agent: z.string().optional() });
    // Accepts a slug as well as an id. What matches no agent is compared as it stands, which may
    // leave the list empty but is no error.
    const agentId = agent && (agents.find(agent)?.id ?? agent);
    // The times are compared as text, so the newest comes first as long as the sources write them
    // in the same form.
    const all = items()
      .filter((item) => !agentId || item.agent_id === agentId)
      .sort((one, other) => other.created_at.localeCompare(one.created_at));
    // Counted before the drafts are taken out, so the total can exceed the items: with two
    // approvals and one draft, a request without include gets two items and a total of 3.
    const counts = Object.fromEntries(kinds.map((kind) => [kind, all.filter(({ type }) => type === kind).length]));
    return {
      items: all.filter(({ type }) => type !== "bot_draft" || include?.split(",").includes("bot_draft")),
      counts: { ...counts, total: all.length },
    };
  });

  api.admin("POST /api/admin/inbox/channel-asks/:id/answer", ({ person, params, body }) => {
    const { value } = body({ value: z.string().min(1).max(4000) });
    // Only open questions are searched, so one that was answered in the meantime is not found and
    // gives the 409 below, as does one whose channel has gone.
    const question = inChannels().find(({ id }) => id === params.id);
    const channel = question?.channelId ? channels.byId(question.channelId) : undefined;
    if (!question || !channel) throw new Refusal(409, "This was answered already.");
    store.write(() =>
      turns.answerQuestion(question.id, channel, { kind: "value", value }, person?.name ?? "Administrator"),
    );
    return {};
  });
}
