/*
 * Lets members of a channel make, switch, delete, test and inspect what joins it to the outside,
 * and takes in what outsiders post to inbound webhooks. A new connector passes the schemas and the
 * address and header checks, then has its credential sealed before the store sees it; lists go out
 * through `shown`, which strips secrets. Changes write the record and tell the hub in one
 * `store.write`. Changing goes through `joinedChannel`, listing and logs through `ownChannel`,
 * which also admits members of an archived channel. Inbound posts need no signed-in person: the
 * token in the query stands for one.
 */
import { z } from "zod";
import { joinedChannel, ownChannel } from "../channels/channel-access";
import type { Api, Asked, PersonCall } from "../core/api";
import { newId, newSecret } from "../core/ids";
import { nameUpTo } from "../core/names";
import { makesOneSecret } from "../core/once";
import { limit } from "../core/paging";
import { hashOfKey, sameText } from "../core/passwords";
import { notFound, Refusal, signedOut } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { type Connector, type ConnectorConfig, makerOf } from "./connectors";

/**
 * Left out, it means different things: `filterEvents` without entries lets every event in, while
 * `events` without entries sends none out.
 */
const texts = z.array(z.string().max(200)).max(200).default([]);
const mostHeaders = 50;
const headers = z
  .record(
    z
      .string()
      .regex(/^[\w-]+$/)
      .max(200),
    z.string().max(2000),
  )
  .refine((given) => Object.keys(given).length <= mostHeaders)
  .default({});
/** Each message of a channel looks through all of them. */
const mostConnectors = 100;
/**
 * Counted in characters of JSON, over all settings together, so it can bite before the limits of
 * single fields: 13 headers of 2000 characters each pass `headers`, but come to more than 25,000.
 */
const longestConfig = 25_000;

/**
 * The `type` picks the shape, and `create` puts it in from beside the settings. A missing, blank
 * or overlong `authorName` becomes "Webhook" instead of a refusal. `retryCount` has no bounds
 * here; `tellNext` in connectors.ts holds it between 0 and 5, so the default 3 means up to 4
 * attempts.
 */
const config = z.discriminatedUnion("type", [
  z.object({
    type: z.literal("inbound_webhook"),
    authorName: z.string().trim().min(1).max(100).catch("Webhook"),
    triggerAgents: texts,
    filterEvents: texts,
    messageTemplate: z.string().max(10_000).optional(),
  }),
  z.object({
    type: z.literal("api"),
    baseUrl: z.string().max(2000),
    authType: z.enum(["bearer", "basic", "header", "none"]).default("none"),
    authValue: z.string().max(4000).optional(),
    defaultHeaders: headers,
  }),
  z.object({
    type: z.literal("outbound_webhook"),
    url: z.string().max(2000),
    method: z.literal("POST").default("POST"),
    headers,
    events: texts,
    bodyTemplate: z.string().max(20_000).optional(),
    retryCount: z.number().default(3),
    retryDelayMs: z.number().default(1000),
  }),
]);

function refuseNoAddress(wanted: ConnectorConfig): void {
  if (wanted.type === "inbound_webhook") return;
  const address = wanted.type === "api" ? wanted.baseUrl : wanted.url;
  if (!/^https?:/i.test(address) || !URL.canParse(address))
    throw new Refusal(400, "Enter the whole web address, beginning with https://.");
}

/** The name of a header is no secret, and stands in the words of a failure. */
function refuseNoHeader(wanted: ConnectorConfig): void {
  if (wanted.type !== "api" || wanted.authType !== "header" || !wanted.authValue) return;
  // Without a colon, `credentialHeaders` would take the whole value for the header's name. The
  // value must be printable ASCII, so a line break in it is refused too.
  if (!/^\s*[\w-]+\s*:\s*[\x20-\x7e]+$/.test(wanted.authValue))
    throw new Refusal(400, "Enter a custom header as its name, a colon and its value, such as X-API-Key: 1234.");
}

/**
 * The signing secret of an outbound webhook is not handled here, as it lies outside `config`;
 * `create` seals that one itself.
 */
const sealCredential = ({ sealed }: Engine, config: ConnectorConfig): ConnectorConfig =>
  config.type === "api" && config.authValue ? { ...config, authValue: sealed.seal(config.authValue) } : config;

const webhookPath = ({ channel_id, id }: Connector) => `/api/channels/webhook/${channel_id}/${id}`;

/** What every member may see: no token, no secret and no credential. */
function shown({ config: { type, ...settings }, enabled, ...stored }: Connector) {
  const { token_hash: _token, secret: _secret, created_by: _maker, ...connector } = stored;
  // Two of the three kinds have no `authValue`, so the default in front gives the union the field
  // to take out; a real one in `settings` overrides it and is dropped all the same.
  const { authValue: _value, ...open } = { authValue: undefined, ...settings };
  return { ...connector, type, config: JSON.stringify(open), enabled: enabled ? 1 : 0 };
}

export function registerConnectors(api: Api, engine: Engine): void {
  const { connectors, channels, store, hub } = engine;

  // The channel is checked first, and the connector must belong to it: an id from another channel
  // is answered as not found.
  const find = (person: Person, slug: string, id: string, channelOf = joinedChannel): Connector => {
    const connector = connectors.find(channelOf(engine, person, slug).id, id);
    if (!connector) throw notFound("connector");
    return connector;
  };

  api.user("GET /api/channels/:slug/connectors", ({ person, params }) => ({
    connectors: connectors.all.list(ownChannel(engine, person, params.slug).id).map(shown),
  }));

  const create = ({ person, params, body }: PersonCall<"/api/channels/:slug/connectors">) => {
    const channel = joinedChannel(engine, person, params.slug);
    // A loose first look, which checks no single setting, so that the length can be measured
    // before the costly schema runs.
    const { type, config: given } = body({ type: z.string(), config: z.looseObject({}) });
    // First, as thousands of headers take long to check.
    if (JSON.stringify(given).length > longestConfig)
      throw new Refusal(400, "These settings are too long. Take shorter headers or a shorter template.");
    // The outer `type` is spread last and so wins over one that the settings themselves may
    // contain.
    const wanted = body({
      name: nameUpTo(100),
      config: z
        .looseObject({})
        .transform((given) => ({ ...given, type }))
        .pipe(config),
      sign: z.boolean().default(false),
    });
    // Nothing from here to the write waits for anything, so two requests at once cannot both take
    // the last place.
    if (connectors.all.count(channel.id) >= mostConnectors)
      throw new Refusal(400, `A channel can have ${mostConnectors} connectors.`);
    refuseNoAddress(wanted.config);
    refuseNoHeader(wanted.config);
    const token = wanted.config.type === "inbound_webhook" ? newSecret() : null;
    const secret = wanted.config.type === "outbound_webhook" && wanted.sign ? newSecret() : null;
    // Of the token a hash is enough, as it is only compared with what callers bring. The secret
    // has to be opened again for each signature, so it is sealed instead.
    const connector: Connector = {
      id: newId("cnr"),
      channel_id: channel.id,
      created_by: person.id,
      name: wanted.name,
      config: sealCredential(engine, wanted.config),
      enabled: true,
      success_count: 0,
      error_count: 0,
      last_used_at: null,
      token_hash: token && hashOfKey(token),
      secret: secret && engine.sealed.seal(secret),
    };
    store.write(() => {
      connectors.all.put(channel.id, connector);
      hub.toolChanged(channel.id, "connectors");
    });
    // The plain token or secret leaves in this answer; the list never shows it again.
    return {
      id: connector.id,
      ...(token && { webhookUrl: webhookPath(connector), token }),
      ...(secret && { secret }),
    };
  };
  // A repeat of the same request gets the first answer again, secret included, instead of a second
  // connector.
  api.user("POST /api/channels/:slug/connectors", makesOneSecret(engine, create));

  api.user("PUT /api/channels/:slug/connectors/:id", ({ person, params, body }) => {
    const connector = find(person, params.slug, params.id);
    const { enabled } = body({ enabled: z.boolean() });
    // Whoever switches it on answers for it from then on.
    const changed = { ...connector, enabled, ...(enabled && { created_by: person.id }) };
    store.write(() => {
      connectors.all.put(connector.channel_id, changed);
      hub.toolChanged(connector.channel_id, "connectors");
    });
    return {};
  });

  api.user("DELETE /api/channels/:slug/connectors/:id", ({ person, params }) => {
    const connector = find(person, params.slug, params.id);
    store.write(() => {
      // Events still owed are not cleared here: `tellNext` finds no connector for them and drops
      // them unsent.
      connectors.remove(connector);
      hub.toolChanged(connector.channel_id, "connectors");
    });
    return {};
  });

  // The page reads the body, not the status.
  api.user("POST /api/channels/:slug/connectors/:id/test", async ({ person, params }) => {
    const connector = find(person, params.slug, params.id);
    if (connector.config.type === "inbound_webhook") return { ok: true, webhookUrl: webhookPath(connector) };
    const channel = { slug: params.slug };
    // One attempt without retries, also for a connector that is switched off. It is noted in the
    // log and counted like any other. For an interface it is a GET of the base address, and the
    // payload goes unused.
    const delivery = await connectors.deliver(connector, { event: "test", channel, data: { content: "A test." } });
    return {
      ok: delivery.status === "success",
      status: delivery.status_code,
      durationMs: delivery.duration_ms,
      error: delivery.error,
    };
  });

  api.user("GET /api/channels/:slug/connectors/:id/logs", ({ person, params, query }) => {
    const logs = connectors.deliveries.list(find(person, params.slug, params.id, ownChannel).id).reverse();
    const good = logs.filter(({ status }) => status === "success").length;
    // Deliveries without a duration, such as inbound ones, are left out of the average instead of
    // counting as 0: 100, none and 201 give 301 / 2, rounded to 151.
    const times = logs.flatMap(({ duration_ms }) => duration_ms ?? []);
    // The figures cover all deliveries still kept, at most 100 for each connector, however few the
    // page asks for.
    return {
      logs: logs.slice(0, query({ limit: limit(20, 100) }).limit),
      stats: {
        total: logs.length,
        success_count: good,
        failed_count: logs.length - good,
        avg_duration_ms: times.length ? Math.round(times.reduce((sum, ms) => sum + ms, 0) / times.length) : null,
      },
    };
  });

  const webhookOf = ({ params, query }: Asked<"/:channel/:id">) => {
    const connector = connectors.find(params.channel, params.id);
    const { token } = query({ token: z.string().default("") });
    // An unknown id, a connector without a token and a wrong token get the same answer, so callers
    // can't find out which ids exist.
    if (!connector?.token_hash || !sameText(hashOfKey(token), connector.token_hash)) throw signedOut();
    const channel = channels.byId(params.channel);
    if (!channel) throw notFound("channel");
    return { id: makerOf(connector, channel), connector, channel };
  };

  api.program("POST /api/channels/webhook/:channel/:id", webhookOf, ({ request }, { connector, channel }) => {
    // Callers of a switched-off webhook get an ordinary empty answer, and nothing is posted. This
    // comes before the flood check, so such calls use up no allowance.
    if (!connectors.isOn(connector, channel)) return {};
    // Stands outside the `try`: a refused flood leaves no log entries, which would otherwise push
    // out the useful ones.
    connectors.refuseFlood(connector, channel);
    try {
      connectors.receive(connector, channel, z.looseObject({}).catch({}).parse(request.body));
    } catch (error) {
      // Whoever set the connector up looks for the reason in its log.
      if (error instanceof Refusal) connectors.noteRefusal(connector, error);
      throw error;
    }
    return {};
  });
}
