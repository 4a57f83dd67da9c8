/*
 * Lets people see and steer the hooks of a channel: list them, switch one on or off, read its logs
 * and run its last event again. Each route first resolves the channel for the person, then looks
 * for hooks within it. Reading asks for a readable channel; switching and running again go through
 * managed, which also refuses closed channels.
 */
import { z } from "zod";
import { managedChannel, readableChannel, refuseClosed } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import type { Api } from "../core/api";
import { limit } from "../core/paging";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { type Hook, isStale } from "./hook";

/** What runs by itself in a channel, for its members. */
export function registerHooks(api: Api, engine: Engine): void {
  const { hooks, flows, store, hub } = engine;

  const shown = (hook: Hook) => {
    const { id, name, event, enabled, message, conditions, flow_id } = hook;
    // When the workflow is gone nothing can be compared, and the stored consent hash is shown as
    // it is.
    const flow = flows.get(flow_id);
    // Pages offer a new review where consent is missing.
    const consentedSpecHash = flow && isStale(hook, flow) ? undefined : hook.consent?.consentedSpecHash;
    // To which addresses it sends is for administrators: some of them hold a key.
    const consent = consentedSpecHash && { consentedSpecHash };
    return {
      ...{ id, name, event, enabled, action_type: "run_flow" },
      action_config: JSON.stringify({ flow_id, ...(message && { message }), ...(consent && { consent }) }),
      conditions: JSON.stringify(conditions),
    };
  };

  const find = (channel: Channel, id: string): Hook => {
    const hook = hooks.all.get(id, channel.id);
    if (!hook) throw notFound("hook");
    return hook;
  };
  const managed = (person: Person, slug: string): Channel => {
    const channel = managedChannel(engine, person, slug);
    refuseClosed(engine, channel);
    return channel;
  };

  api.user("GET /api/channels/:slug/hooks", ({ person, params }) => ({
    hooks: hooks.all.list(readableChannel(engine, person, params.slug).id).map(shown),
  }));

  api.user("PUT /api/channels/:slug/hooks/:id", ({ person, params, body }) => {
    const hook = { ...find(managed(person, params.slug), params.id), ...body({ enabled: z.boolean() }) };
    store.write(() => {
      hooks.save(hook);
      hub.toolChanged(hook.channel_id, "config");
    });
    return { hook: shown(hook) };
  });

  api.user("GET /api/channels/:slug/hooks/:id/logs", ({ person, params, query }) => {
    const hook = find(readableChannel(engine, person, params.slug), params.id);
    // Logs are listed oldest first; once they are reversed, the limit below keeps the newest.
    const logs = hooks.logs.list(hook.id).reverse();
    const count = (wanted: string) => logs.filter(({ status }) => status === wanted).length;
    // Skipped runs are noted with 0 ms and would pull the average down: 200, 400 and a skipped one
    // give 300, not 200.
    const times = logs.flatMap(({ status, duration_ms }) => (status === "skipped" ? [] : duration_ms));
    // These counters live on the hook and go on counting after old logs are removed, so they can
    // exceed the total of logs.
    const { dispatched_count, deduped_count, blocked_count } = hook;
    return {
      logs: logs.slice(0, query({ limit: limit(20, 100) }).limit),
      stats: {
        total: logs.length,
        ...{ success_count: count("success"), failed_count: count("failed"), skipped_count: count("skipped") },
        avg_duration_ms: times.length ? Math.round(times.reduce((sum, ms) => sum + ms, 0) / times.length) : null,
        ...{ dispatched_count, deduped_count, blocked_count },
      },
    };
  });

  api.user("POST /api/channels/:slug/hooks/:id/retry", ({ person, params }) => {
    const channel = managed(person, params.slug);
    // False means only that no event was kept. A run that is blocked again still answers without
    // an error and shows up in the logs as skipped.
    if (!hooks.retry(find(channel, params.id), channel)) throw new Refusal(409, "Nothing has set this off yet.");
    return {};
  });
}
