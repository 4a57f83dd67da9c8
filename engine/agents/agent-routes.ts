import { z } from "zod";
import { mayRead } from "../channels/channel-access";
import type { Api } from "../core/api";
import type { Engine } from "../engine";

export function registerAgents(api: Api, engine: Engine): void {
  const { agents, channels, turns } = engine;

  api.user("GET /api/user/agents", ({ person, query }) => {
    const { includeLocked } = query({ includeLocked: z.literal("1").optional().catch(undefined) });
    return {
      agents: agents
        .usable()
        .map(({ status: _, system_prompt: _prompt, restricted, ...agent }) => ({
          ...agent,
          locked: restricted && person.role !== "admin",
          capabilities: [],
        }))
        .filter(({ locked }) => includeLocked || !locked),
    };
  });

  /** What still waits for a person in a channel, for pages that missed the frames. */
  api.user("GET /api/user/pending", ({ person, query }) => {
    const { channel_id } = query({ channel_id: z.string().optional(), conversation_id: z.string().optional() });
    const channel = channel_id ? channels.byId(channel_id) : undefined;
    const isOpen = channel && mayRead(engine, person, channel) && channels.member(channel.id, person.id);
    return {
      asks: isOpen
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
      conversation_asks: [],
      approvals: isOpen
        ? turns.approvals.pendingIn(channel.id).map((approval) => ({
            id: approval.id,
            agent_id: approval.agent_id,
            tool_name: approval.tool_name,
            trace_id: approval.trace_id,
            channel_id: channel.id,
            parked: true,
            created_at: approval.created_at,
            expires_at: approval.expires_at,
          }))
        : [],
      has_more: false,
    };
  });
}
