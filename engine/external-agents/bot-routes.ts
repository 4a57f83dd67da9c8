/*
 * Lets workspace admins manage outside agents that belong to no single channel. Each route checks
 * the role before it touches an agent, either directly or through the shared lookup, so others
 * can't learn which ids exist. Ids are translated at the border: clients see the bot form, the
 * records use the agent id. Name and description live in the agent's record, while availability,
 * status and routine belong to the external one, so an answer is put together from both.
 */
import type { Api } from "../core/api";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { readRoutine, shownAgent } from "./channel-agent-routes";
import { agentIdOf, botIdOf, type ExternalAgent, refuse } from "./external-agent";
import { fieldsOf, readAvailability, readDescription, readName, readNewAgent } from "./read-agent";

/** Agents from outside that the workspace registers once and brings into any number of channels. */
export function registerBots(api: Api, engine: Engine): void {
  const { externalAgents, agents } = engine;

  const shown = (external: ExternalAgent) => {
    const channels = engine.channels.ofMember(external.id).map(({ slug, name }) => ({ slug, name }));
    return {
      ...shownAgent(engine, external),
      id: botIdOf(external.id),
      description: agents.find(external.id)?.description ?? "",
      availability: external.availability,
      status: external.status,
      createdAt: external.created_at,
      channels,
      channelCount: channels.length,
    };
  };
  const refuseOthers = ({ role }: Person) => {
    if (role !== "admin") throw refuse("bot_admin_only");
  };
  const find = (person: Person, id: string): ExternalAgent => {
    refuseOthers(person);
    const external = externalAgents.all.get(agentIdOf(id));
    // An unknown id gives undefined, which is not null either, so this one comparison refuses
    // missing agents and those bound to a channel.
    if (external?.channel_id !== null) throw refuse("bot_not_found");
    return external;
  };

  api.user("GET /api/external-agents/bots", ({ person }) => {
    refuseOthers(person);
    return { bots: externalAgents.all.list("").map(shown) };
  });

  api.user("GET /api/external-agents/bots/:id", ({ person, params }) => ({ bot: shown(find(person, params.id)) }));

  api.user("POST /api/external-agents/bots", ({ person, request, reply }) => {
    refuseOthers(person);
    const wanted = readNewAgent(request.body, externalAgents.settings);
    const availability = readAvailability(fieldsOf(request.body).availability);
    // Whatever else create returns goes to the client unchanged; only the agent's record is held
    // back.
    const { external, agent: _, ...credential } = externalAgents.create(wanted, availability);
    reply.code(201);
    return { bot: shown(external), ...credential };
  });

  api.user("POST /api/external-agents/bots/:id/test", ({ person, params }) =>
    externalAgents.check(find(person, params.id)),
  );

  api.user("PATCH /api/external-agents/bots/:id", ({ person, params, request }) => {
    const external = find(person, params.id);
    if (external.status === "revoked") throw refuse("binding_revoked");
    const given = fieldsOf(request.body);
    // Everything is read before the write begins, so a bad field refuses the request before
    // anything has changed.
    const routine = readRoutine(engine, request.body);
    const changes = {
      ...(given.name !== undefined && { name: readName(given.name) }),
      ...(given.description !== undefined && { description: readDescription(given.description) }),
    };
    const availability = given.availability === undefined ? undefined : readAvailability(given.availability);
    const changesRoutine = Object.keys(routine).length > 0;
    // A body of {"name": "Ada"} passes with one change and an empty routine; {} has none of the
    // three and ends here.
    if (!changesRoutine && !availability && !Object.keys(changes).length) throw refuse("nothing_to_update");
    engine.store.write(() => {
      const agent = agents.find(external.id);
      if (agent) agents.save({ ...agent, ...changes });
      if (availability) externalAgents.change(external.id, { availability });
      if (changesRoutine) externalAgents.updateRoutine(external, routine);
    });
    // Found again, because the record from before the write still has the old values.
    return { bot: shown(find(person, params.id)) };
  });

  api.user("POST /api/external-agents/bots/:id/rotate-token", ({ person, params }) => ({
    replyToken: externalAgents.rotateToken(find(person, params.id)),
  }));

  api.user("DELETE /api/external-agents/bots/:id", ({ person, params }) => ({
    channelsRemoved: externalAgents.revokeEverywhere(find(person, params.id).id),
  }));
}
