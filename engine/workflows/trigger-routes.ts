/*
 * Lets admins list, add and remove the triggers that start a workflow when something happens in a
 * channel. Adding runs through a row of checks, on the channel, the number of its triggers, the
 * workflow's agent and the consent, and saves the hook only when all have passed. What is sent
 * back is a short view of the hook with its channel's current name.
 */
import { z } from "zod";
import { refuseClosed } from "../channels/channel-access";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { makesOne } from "../core/once";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { type Hook, hookConditions, hookConsent, hookEvents } from "./hook";
import { obstacleOf } from "./hooks";

/** In one channel: whatever is said there goes through all of them. */
const mostTriggers = 50;

/** Which events start a workflow. A trigger is a hook of its channel. */
export function registerTriggers(api: Api, engine: Engine): void {
  const { agents, channels, flows, hooks, store } = engine;

  // Leaves out message, consent, conditions and counts. If the channel is no longer found, its
  // slug and name are undefined and the trigger is still listed.
  const shown = ({ id, event, channel_id, enabled, name }: Hook) => {
    const channel = channels.byId(channel_id);
    return { id, event, enabled, name, channel_id, channel_slug: channel?.slug, channel_name: channel?.name };
  };

  api.admin("GET /api/admin/flows/:id/triggers", ({ params }) => ({
    triggers: hooks.ofFlow(flows.find(params.id).id).map(shown),
    events: hookEvents,
  }));

  api.admin(
    "POST /api/admin/flows/:id/triggers",
    makesOne(engine.keys, ({ params, body }) => {
      const flow = flows.find(params.id);
      const wanted = body({
        channel_id: z.string(),
        event: z.enum(hookEvents),
        name: z.string().trim().max(120).optional(),
        message: z.string().trim().max(2000).default(""),
        consent: hookConsent.nullable().default(null),
        conditions: hookConditions.default({}),
      });
      // A direct message gets the same answer as a channel that does not exist.
      const channel = channels.byId(wanted.channel_id);
      if (!channel || channel.type === "dm") throw notFound("channel");
      refuseClosed(engine, channel);
      // Counts the triggers of all workflows in this channel: with 49 there is room for one more,
      // with 50 there is none.
      if (hooks.all.count(channel.id) >= mostTriggers)
        throw new Refusal(400, `A channel can have ${mostTriggers} triggers of workflows.`);
      const obstacle = obstacleOf(agents.findUsable(flow.agent_id));
      if (obstacle) throw new Refusal(422, obstacle.reason, { code: obstacle.code });
      // What was agreed to must be what runs.
      const isCurrent = flow.status === "active" && wanted.consent?.consentedSpecHash === flow.spec_hash;
      // A trigger without consent passes and is stored with null. Consent to another hash, or to a
      // workflow that is not active, is refused.
      if (wanted.consent && !isCurrent)
        throw new Refusal(409, "The workflow has changed since.", { code: "consent_stale" });
      // The order of the spreads matters: what is set here comes after the request's fields and
      // wins. A missing or blank name gives way to that of the workflow.
      const hook: Hook = {
        ...wanted,
        ...{ id: newId("hook"), flow_id: flow.id, enabled: true, created_at: new Date().toISOString() },
        name: wanted.name || flow.name,
        ...{ dispatched_count: 0, deduped_count: 0, blocked_count: 0 },
      };
      hooks.save(hook);
      return { trigger: shown(hook) };
    }),
  );

  api.admin("DELETE /api/admin/flows/:id/triggers/:trigger", ({ params }) => {
    const hook = hooks.all.get(params.trigger);
    // Covers an unknown trigger, too, as undefined differs from the id; a trigger can be removed
    // only through its own workflow.
    if (hook?.flow_id !== params.id) throw notFound("trigger");
    store.write(() => hooks.remove(hook));
    return {};
  });
}
