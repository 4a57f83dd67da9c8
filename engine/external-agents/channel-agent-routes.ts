/*
 * Serves the routes by which people of a channel see, add, attach, test and remove its outside
 * agents, and offers two helpers that the routes for registered bots use too. A request first
 * passes small guards that build on each other: the channel must be visible, then for most changes
 * managed by the person, and for additions still open. Agents are then looked up as members of
 * that channel. Credentials and routines ask for a workspace admin on top, as a channel admin's
 * role isn't enough for them.
 */
import { z } from "zod";
import { isChannelAdmin, mayRead, refuseClosed } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import type { Api } from "../core/api";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { type ExternalAgent, refuse } from "./external-agent";
import { fieldsOf, readNewAgent, readRoutineAddress, readRoutineKey, transportOf } from "./read-agent";

/** An agent as the lists show it: nothing of its address and its credentials. */
export function shownAgent({ agents, externalAgents }: Engine, external: ExternalAgent, channelId?: string) {
  const { id, provider, transport, connector_seen_at } = external;
  const agent = agents.find(id);
  // Must come before readiness is read: latest closes overdue runs and may thereby set the agent
  // to degraded. A run sent at 10:00 expires at 10:30; a list asked for at 10:31 shows it as
  // expired. Without a channelId the newest run of any channel counts.
  const run = externalAgents.deliveries.latest(id, channelId);
  // A run that has just been found to be overdue tells something about the agent as well.
  const { readiness, readiness_detail } = externalAgents.all.get(id) ?? external;
  return {
    agentId: id,
    slug: agent?.slug ?? "",
    name: agent?.name ?? "",
    provider,
    protocol: "webhook",
    transport,
    readiness,
    readinessDetail: readiness_detail,
    connectorSeenAt: connector_seen_at,
    lastRun: run ? { id: run.id, status: run.status, at: run.at, updatedAt: run.updated_at } : null,
  };
}

/** A new or changed routine key or address. */
export function readRoutine({ externalAgents }: Engine, body: unknown) {
  // A field that is left out adds no key at all, so callers can tell "unchanged" by an empty
  // object. Null is not left out: it goes to the reader.
  const { routineKey, endpointUrl } = fieldsOf(body);
  return {
    ...(routineKey !== undefined && { routineKey: readRoutineKey(routineKey) }),
    ...(endpointUrl !== undefined && { endpointUrl: readRoutineAddress(endpointUrl, externalAgents.settings) }),
  };
}

/** The agents from outside in one channel. The client hides the whole feature at a 404 whose reason it doesn't know. */
export function registerChannelAgents(api: Api, engine: Engine): void {
  const { channels, externalAgents } = engine;

  const visible = (person: Person, slug: string): Channel => {
    const channel = channels.bySlug(slug);
    // A channel the person may not read is answered like one that doesn't exist. Workspace admins
    // see the others even without reading rights, but not direct messages: an admin outside one
    // gets channel_not_found, while somebody in it gets dm_not_supported.
    if (!channel || !(mayRead(engine, person, channel) || (person.role === "admin" && channel.type !== "dm")))
      throw refuse("channel_not_found");
    if (channel.type === "dm") throw refuse("dm_not_supported");
    return channel;
  };
  const managed = (person: Person, slug: string): Channel => {
    const channel = visible(person, slug);
    if (person.role !== "admin" && !isChannelAdmin(engine, person, channel)) throw refuse("channel_admin_only");
    return channel;
  };
  const open = (channel: Channel): Channel => {
    try {
      refuseClosed(engine, channel);
    } catch (error) {
      // Only a refusal is reworded; any other error is a real failure and goes on as it is.
      throw error instanceof Refusal ? refuse("channel_archived") : error;
    }
    return channel;
  };
  const agentOf = (channel: Channel, id: string): ExternalAgent => {
    const external = externalAgents.all.get(id);
    // Membership ties the id to this channel, or the admin of one channel could act on agents of
    // another by naming their ids.
    if (!external || !channels.member(channel.id, id)) throw refuse("agent_not_found");
    return external;
  };
  /** What a routine is called and answered with is for administrators of the workspace. */
  const credentialsOf = (person: Person, slug: string, id: string): ExternalAgent => {
    const external = agentOf(visible(person, slug), id);
    if (person.role !== "admin") throw refuse("grok_admin_only");
    return external;
  };

  api.user("GET /api/channels/:slug/external-agents", ({ person, params, query }) => {
    const channel = visible(person, params.slug);
    // Only "1" counts; "true" leaves the revoked ones out.
    const withRevoked = query({ includeRevoked: z.string().optional() }).includeRevoked === "1";
    return {
      agents: externalAgents
        .inChannel(channel)
        .filter(({ status }) => withRevoked || status === "active")
        .map((external) => shownAgent(engine, external, channel.id)),
    };
  });

  api.user("POST /api/channels/:slug/external-agents", ({ person, params, request, reply }) => {
    const channel = open(managed(person, params.slug));
    // A channel admin gets past managed, so the transport that needs a workspace admin is checked
    // here, before anything is created.
    if (transportOf(request.body) === "grok_routine" && person.role !== "admin") throw refuse("grok_admin_only");
    const wanted = readNewAgent(request.body, externalAgents.settings);
    const { agent, external, ...credential } = externalAgents.create({ ...wanted, invitedBy: person.id }, channel);
    reply.code(201);
    return {
      agent: { id: agent.id, slug: agent.slug, name: agent.name, provider: external.provider },
      binding: {
        id: external.id,
        protocol: "webhook",
        transport: external.transport,
        readiness: external.readiness,
      },
      ...credential,
    };
  });

  api.user("POST /api/channels/:slug/external-agents/attach", ({ person, params, request }) => {
    const channel = visible(person, params.slug);
    const { success, data } = z.object({ agentId: z.string().min(1) }).safeParse(request.body);
    if (!success) throw refuse("invalid_agent_id");
    // The channel is checked for being open before attach runs, so a closed one gains no member.
    const isNew = externalAgents.attach(person, open(channel), data.agentId);
    // Spreading undefined adds nothing, so a missing record leaves the name empty instead of
    // throwing. Where both have a field, the agent's own record wins.
    const { name = "", provider } = { ...externalAgents.all.get(data.agentId), ...engine.agents.find(data.agentId) };
    // Deliveries.carry has to keep this promise: of what was written in the channel it sends the
    // message and the first one of its thread. Whoever changes one must change the other.
    const consent =
      `Messages that @mention ${name} in #${channel.name} are sent to ${provider}. ` +
      "Only the message and its thread root are sent, never channel history.";
    return { alreadyAttached: !isNew, consent };
  });

  api.user("POST /api/channels/:slug/external-agents/:agent/test", ({ person, params }) => {
    const channel = managed(person, params.slug);
    return externalAgents.check(agentOf(channel, params.agent), channel);
  });

  api.user("DELETE /api/channels/:slug/external-agents/:agent", ({ person, params, query }) => {
    const channel = managed(person, params.slug);
    const { scope } = query({ scope: z.string().optional() });
    // With this scope the agent only leaves this channel. Any other value is refused below, so
    // that a misspelt scope doesn't end in a full revocation.
    if (scope === "channel") return externalAgents.leave(channel, params.agent);
    if (scope !== undefined) throw refuse("invalid_scope");
    const external = agentOf(channel, params.agent);
    // An agent without a channel of its own may serve many channels, so the admin of one can't
    // revoke it for all.
    if (external.channel_id === null && person.role !== "admin") throw refuse("bot_admin_only");
    externalAgents.revoke(external.id);
    return {};
  });

  api.user("POST /api/channels/:slug/external-agents/:agent/rotate-token", ({ person, params }) => ({
    replyToken: externalAgents.rotateToken(credentialsOf(person, params.slug, params.agent)),
  }));

  api.user("PUT /api/channels/:slug/external-agents/:agent/routine", ({ person, params, request }) => {
    const external = credentialsOf(person, params.slug, params.agent);
    externalAgents.updateRoutine(external, readRoutine(engine, request.body));
    return {};
  });
}
