/*
 * Shows people the agents they can use, takes their requests for access to locked ones, and lists
 * what is still waiting for them. The pending route gathers questions, permissions and approvals
 * from the turns, by channel, by conversation or for the person as a whole. What is asked for is
 * first checked against the person's rights, and whatever fails that check adds nothing to the
 * answer instead of raising an error.
 */
import { z } from "zod";
import { mayRead } from "../channels/channel-access";
import type { Api } from "../core/api";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Approval } from "./approvals";

/** What everybody sees of an agent; the rest of its record is the console's. */
const shownFields = [
  ...(["id", "slug", "name", "description", "avatar", "welcome_message", "suggested_prompts", "model"] as const),
  ...(["provider", "thinking_enabled", "source", "adapter_type", "turn_host", "tool_count", "mcp_count"] as const),
  "attestation",
] as const;

/**
 * Picks fields by name, so a new field of an agent's record stays hidden from people until it is
 * added to the list.
 */
const shown = (agent: Agent) => Object.fromEntries(shownFields.map((field) => [field, agent[field]]));

export function registerAgents(api: Api, engine: Engine): void {
  const { agents, access, channels, conversations, turns } = engine;

  api.user("GET /api/user/agents", ({ person, query }) => {
    // Any value other than "1" counts as not given, where it would otherwise be refused.
    const { includeLocked } = query({ includeLocked: z.literal("1").optional().catch(undefined) });
    return {
      agents: agents
        .usable()
        .map((agent) => ({ ...shown(agent), locked: !access.admits(person, agent), capabilities: [] }))
        .filter(({ locked }) => includeLocked || !locked),
    };
  });

  api.user("POST /api/user/agents/:agent/request", ({ person, params }) => {
    const agent = agents.find(params.agent);
    if (!agent) throw notFound("agent");
    // Asking for an agent that is already open to the person records nothing and still succeeds.
    if (!access.admits(person, agent)) access.request(person.id, agent.id);
    return {};
  });

  /** What still waits for a person, for pages that missed the frames or the end of a reply. */
  api.user("GET /api/user/pending", ({ person, query }) => {
    const wanted = query({
      channel_id: z.string().optional(),
      conversation_id: z.string().optional(),
      own: z.literal("1").optional(),
    });
    // Being allowed to read is not enough: the person must also be a member. Undefined covers both
    // this and an unknown channel.
    const openChannel = (id: string) => {
      const found = channels.byId(id);
      return found && mayRead(engine, person, found) && channels.member(id, person.id) ? found : undefined;
    };
    const channel = wanted.channel_id ? openChannel(wanted.channel_id) : undefined;
    const conversation = wanted.conversation_id ? conversations.get(wanted.conversation_id) : undefined;
    // Also false when no conversation was named or found, so somebody else's conversation looks
    // the same as one that does not exist.
    const isOwn = conversation?.user_id === person.id;
    // The filter applies only to the person's own approvals: those from a channel that they can no
    // longer open are dropped, and those without a channel stay. The channel and the conversation
    // of the first two have been checked above.
    const approvals = [
      ...(channel ? turns.approvals.pendingIn(channel.id) : []),
      ...(isOwn ? turns.approvals.pendingIn(conversation.id) : []),
      ...(wanted.own ? turns.approvals.pendingOf(person.id) : []).filter(
        ({ channel_id: id }) => !id || openChannel(id),
      ),
    ];
    // Without a channel or a conversation of the person's own, the lists that depend on them are
    // empty. An approval's message is added only for the person who is its principal; others in
    // the channel see that it waits, but not the message.
    return {
      asks: channel
        ? turns.questions.inChannel(channel.id).map((question) => ({
            request_id: question.id,
            channel_id: channel.id,
            channel_slug: channel.slug,
            agent_slug: question.agentSlug,
            agent_name: question.agentName,
            title: question.payload.title,
            payload: question.payload,
            created_at: question.createdAt,
          }))
        : [],
      conversation_asks: isOwn
        ? turns.questions
            .inConversation(conversation.id)
            .filter(({ answer }) => !answer)
            .map((question) => ({
              request_id: question.id,
              conversation_id: conversation.id,
              agent_id: question.agentId,
              agent_name: question.agentName,
              title: question.payload.title,
              payload: question.payload,
              created_at: question.createdAt,
            }))
        : [],
      permissions: channel ? turns.permissions.pendingIn(channel.id) : [],
      approvals: approvals.map((approval) => ({
        ...waiting(approval),
        ...(approval.channel_id && { channel_slug: channels.byId(approval.channel_id)?.slug }),
        ...(approval.principal_id === person.id && { message: approval.message }),
      })),
      // Whoever comes back waits for an answer as long as somebody writes one.
      ...(isOwn && { working: engine.chats.isAtWork(conversation.id) }),
      has_more: false,
    };
  });
}

/**
 * The part of an approval that everybody who may see it gets. It leaves out the message on purpose
 * for the caller to add, and the channel and conversation ids are absent, not null, where there
 * are none.
 */
const waiting = (approval: Approval) => ({
  id: approval.id,
  agent_id: approval.agent_id,
  tool_name: approval.tool_name,
  trace_id: approval.trace_id,
  ...(approval.channel_id && { channel_id: approval.channel_id }),
  ...(approval.conversation_id && { conversation_id: approval.conversation_id }),
  parked: true,
  created_at: approval.created_at,
  expires_at: approval.expires_at,
});
