import { setTimeout as sleep } from "node:timers/promises";
import { Floor } from "../agents/floor";
import { quotedText } from "../agents/quoted-text";
import { logActivity } from "../channels/activity-log";
import { vouchesFor } from "../channels/channel-access";
import type { ChannelEvent } from "../channels/channel-events";
import type { Channel } from "../channels/channels";
import { excerpt, type Message } from "../channels/messages";
import { postMessage } from "../channels/post-message";
import { sectionsOf } from "../channels/sections-of";
import { newId } from "../core/ids";
import { Allowance } from "../core/limits/allowance";
import { unitsIn } from "../core/limits/person-allowances";
import { visibleText } from "../core/names";
import { type Records, recordsOf } from "../core/records";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { type Attempt, apiRequest, isApi, sendRequest, webhookRequest } from "./connector-request";
import { fillTemplate } from "./fill-template";

export type ConnectorConfig =
  | {
      type: "inbound_webhook";
      authorName: string;
      triggerAgents: string[];
      filterEvents: string[];
      messageTemplate?: string;
    }
  | {
      type: "api";
      baseUrl: string;
      authType: "bearer" | "basic" | "header" | "none";
      authValue?: string;
      defaultHeaders: Record<string, string>;
    }
  | {
      type: "outbound_webhook";
      url: string;
      method: "POST";
      headers: Record<string, string>;
      events: string[];
      bodyTemplate?: string;
      retryCount: number;
      retryDelayMs: number;
    };

export interface Connector {
  id: string;
  channel_id: string;
  /** Unknown of older ones. */
  created_by?: string;
  name: string;
  config: ConnectorConfig;
  enabled: boolean;
  success_count: number;
  error_count: number;
  last_used_at: string | null;
  /** Of the token that callers from outside need. */
  token_hash: string | null;
  /** Signs what goes out. Sealed, as `authValue` is. */
  secret: string | null;
}

export interface Delivery {
  id: string;
  status: "success" | "failed";
  direction: "inbound" | "outbound";
  method?: string;
  status_code?: number;
  duration_ms?: number;
  error?: string;
  created_at: string;
}

/** Something that a connector has still to tell the outside. */
interface Owed {
  id: string;
  connector_id: string;
  payload: object;
}

const keptDeliveries = 100;
/** For each connector, while its host doesn't answer. */
const mostOwed = 1000;
/** Of all webhooks of one person whose hosts answer, and of all others. */
const toldAtOnce = 8;
const longestOwed = 5_000_000;
/** What one connector may bring in at once, and how much a second from then on: people are to read it. */
const arriving = { burst: 100, perSecond: 1 };

const directionOf = ({ config }: Connector) => (config.type === "inbound_webhook" ? "inbound" : "outbound");

const lengthOf = (payload: object): number => JSON.stringify(payload).length;

/** Under which its allowances are counted, apart from those of the person. */
export const makerOf = ({ created_by }: Connector, channel: Channel) =>
  `webhooks of ${created_by ?? channel.created_by}`;

/** What joins a channel to the outside. */
export class Connectors {
  readonly all: Records<Connector>;
  readonly deliveries: Records<Delivery>;
  private readonly owed: Records<Owed>;
  /** How long all is together that each connector has still to tell: adding it up at each message would take seconds. */
  private readonly lengthOwed = new Map<string, number>();
  private readonly arrivals = new Map<string, Allowance>();
  /** By whose webhooks they are, and whether their hosts answered last: those that never do keep no others waiting. */
  private readonly places = new Floor(toldAtOnce);
  /** Connectors whose host is being told of something. */
  private readonly telling = new Set<string>();

  constructor(private readonly engine: Engine) {
    this.all = recordsOf(engine.store, "connector");
    this.owed = recordsOf(engine.store, "connector_owed");
    this.deliveries = recordsOf(engine.store, "connector_delivery");
    engine.channelEvents.listen((channel, event) => this.tell(channel, event));
  }

  find(channelId: string, id: string): Connector | undefined {
    const connector = this.all.get(id);
    return connector?.channel_id === channelId ? connector : undefined;
  }

  remove(connector: Connector): void {
    this.engine.store.write(() => {
      this.deliveries.clear(connector.id);
      this.all.remove(connector.id);
    });
  }

  /**
   * By a webhook its maker reads along, or writes, from outside. They may do that as long as they may read the channel
   * themselves: else it is switched off, until another member wants it.
   */
  isOn(connector: Connector, channel: Channel): boolean {
    if (!connector.enabled) return false;
    if (vouchesFor(this.engine, connector.created_by, channel)) return true;
    this.engine.store.write(() => {
      const error = "Whoever made this webhook can't read the channel any more. Switch it on if the channel needs it.";
      this.all.put(channel.id, { ...connector, enabled: false });
      this.note(connector, { status: "failed", direction: directionOf(connector), method: "POST", error });
      this.engine.hub.toolChanged(channel.id, "connectors");
    });
    return false;
  }

  /** What was sent to a connector and could not be posted. */
  noteRefusal(connector: Connector, { status, message }: Refusal): void {
    this.note(connector, {
      ...{ status: "failed", direction: "inbound", method: "POST", status_code: status, error: message.slice(0, 300) },
    });
  }

  private note(connector: Connector, delivery: Attempt): void {
    const current = this.all.get(connector.id);
    if (!current) return;
    const created_at = new Date().toISOString();
    const isGood = delivery.status === "success";
    this.engine.store.write(() => {
      this.deliveries.put(connector.id, { id: newId("dlv"), created_at, ...delivery });
      this.deliveries.keepNewest(connector.id, keptDeliveries);
      this.all.put(connector.channel_id, {
        ...current,
        success_count: current.success_count + (isGood ? 1 : 0),
        error_count: current.error_count + (isGood ? 0 : 1),
        last_used_at: created_at,
      });
    });
  }

  /** Whoever knows its address could else keep the whole engine busy, and whoever makes hundreds fill it. */
  refuseFlood(connector: Connector, channel: Channel): void {
    const { changes, sending } = this.engine;
    const maker = makerOf(connector, channel);
    const allowance = this.arrivals.get(connector.id) ?? new Allowance(arriving.burst, arriving.perSecond);
    this.arrivals.set(connector.id, allowance);
    if (allowance.wait() || changes.waitOf(maker) || sending.waitOf(maker))
      throw new Refusal(429, "That was too much at once. Send the rest later.");
    allowance.take();
    changes.take(maker);
  }

  /** Posts what arrived from outside. Whoever it mentions, only the connector's own agents start. */
  receive(
    connector: Connector,
    channel: Channel,
    body: Record<string, unknown>,
    { parentId = null, blocks }: { parentId?: string | null; blocks?: object[] } = {},
  ): Message | undefined {
    const { config } = connector;
    if (config.type !== "inbound_webhook") return undefined;
    const event = typeof body.event === "string" ? body.event : "message";
    const wanted = config.filterEvents.filter(Boolean);
    if (wanted.length && !wanted.includes(event)) return undefined;
    const source = typeof body.source === "string" ? body.source : connector.name;
    const template = config.messageTemplate || "**{{source}}**: {{body.message}}";
    const text = visibleText(fillTemplate(template, { source, body })).slice(0, longestText);
    const { store, agents, turns, sending } = this.engine;
    // As it is posted: a template may make much of little.
    sending.take(makerOf(connector, channel), unitsIn(text.length));
    return store.write(() => {
      const author = { id: connector.id, type: "system", name: config.authorName } as const;
      const metadata = { source: "webhook", event, blocks: blocks ?? sectionsOf(text) };
      const message = postMessage(this.engine, { channel, author, content: text, parentId, metadata });
      logActivity(this.engine, channel, {
        type: "connector_event",
        actor: author,
        summary: excerpt(text),
        message: { id: message.id, parent_id: parentId },
      });
      this.note(connector, { status: "success", direction: "inbound", method: "POST", status_code: 200 });
      for (const slug of config.triggerAgents.filter(Boolean)) {
        const agent = agents.findUsable(slug);
        if (agent && turns.answers(channel, agent, connector.id))
          turns.call(channel, agent, message, `This came in from outside:\n\n${quotedText(`${source}: ${text}`)}`);
      }
      return message;
    });
  }

  /** Tells what an earlier start of the engine has not got rid of. */
  resume(): void {
    // What is owed may be far more than the memory holds.
    for (const id of this.owed.scopes()) {
      this.lengthOwed.set(id, this.owed.size(id));
      this.begin(id);
    }
  }

  private begin(connectorId: string): void {
    if (this.telling.has(connectorId)) return;
    this.telling.add(connectorId);
    this.tellAll(connectorId)
      .catch((error: unknown) => {
        if (!this.engine.closing.aborted) console.error("The outside was not told of an event:", error);
      })
      .finally(() => this.telling.delete(connectorId));
  }

  /** One after the other: a host that never answers would else hold thousands of connections open. */
  private async tellAll(connectorId: string): Promise<void> {
    while (await this.tellNext(connectorId));
    if (!this.engine.closing.aborted) this.lengthOwed.delete(connectorId);
  }

  /** Answers whether there may be more. */
  private async tellNext(connectorId: string): Promise<boolean> {
    const { closing, line } = this.engine;
    const maker = this.all.get(connectorId)?.created_by ?? "";
    // What is being told lies in memory until its host has answered.
    const isFailing = this.deliveries.last(connectorId)?.status === "failed";
    const giveBack = await this.places.take(`${maker} ${isFailing}`, connectorId);
    try {
      // One message may be told to many, and what a host refuses at once takes no time in which others have their turn.
      await line.next(`webhooks of ${maker}`);
      const owed = closing.aborted ? undefined : this.owed.first(connectorId);
      if (!owed) return false;
      const connector = this.all.get(connectorId);
      if (connector?.enabled && connector.config.type === "outbound_webhook") {
        const tries = Math.min(5, Math.max(0, connector.config.retryCount)) + 1;
        await this.deliver(connector, owed.payload, tries);
      }
      // The store is closed by then, and the next start tells it.
      if (closing.aborted) return false;
      this.owed.remove(owed.id);
      this.addOwed(connectorId, -lengthOf(owed.payload));
      return true;
    } finally {
      giveBack();
    }
  }

  private addOwed(connectorId: string, length: number): void {
    this.lengthOwed.set(connectorId, (this.lengthOwed.get(connectorId) ?? 0) + length);
  }

  /** Tells the outside of an event in a channel, in the background. */
  private tell(channel: Channel, { name: event, by, data }: ChannelEvent): void {
    // What came in through a connector is no news to the outside.
    if (by === "system") return;
    const { id, slug, name } = channel;
    const payload = { event, channel: { id, slug, name }, data };
    const length = lengthOf(payload);
    for (const connector of this.all.list(channel.id)) {
      const { config } = connector;
      if (config.type !== "outbound_webhook" || !config.events.includes(event) || !this.isOn(connector, channel))
        continue;
      if (this.owed.count(connector.id) >= mostOwed || (this.lengthOwed.get(connector.id) ?? 0) > longestOwed) {
        const error = "Too many events are waiting to be sent.";
        this.note(connector, { status: "failed", direction: "outbound", method: "POST", error });
        continue;
      }
      this.owed.put(connector.id, { id: newId("owed"), connector_id: connector.id, payload });
      this.addOwed(connector.id, length);
      this.engine.store.after(() => this.begin(connector.id));
    }
  }

  /** Sends what has happened, or only looks whether an interface answers. It is tried again as often as `tries` allows. */
  async deliver(connector: Connector, payload: object, tries = 1): Promise<Attempt> {
    const { config, secret } = connector;
    if (config.type === "inbound_webhook") throw new Error("An inbound connector sends nothing.");
    const request =
      config.type === "api" ? apiRequest(this.engine, config) : webhookRequest(this.engine, config, secret, payload);
    for (let tried = 1; ; tried++) {
      const { attempt } = await sendRequest(this.engine, request);
      // The store is closed by then.
      if (this.engine.closing.aborted) return attempt;
      this.note(connector, attempt);
      if (attempt.status === "success" || tried >= tries) return attempt;
      await sleep((tried * 1000) / this.engine.speed, undefined, { signal: this.engine.closing }).catch(() => {});
      // Whoever switches it off or deletes it wants to hear no more there.
      if (this.engine.closing.aborted || !this.all.get(connector.id)?.enabled) return attempt;
    }
  }

  /** Asks one of a channel's interfaces for an agent, who never sees the credential. */
  async ask(channelId: string, name: string, path: string): Promise<string> {
    const isWanted = (one: Connector) => one.enabled && one.name.toLowerCase() === name.toLowerCase();
    const connector = this.all.list(channelId).filter(isApi).find(isWanted);
    if (!connector) throw new Error(`This channel has no API connector named ${name}.`);
    const { attempt, text } = await sendRequest(this.engine, apiRequest(this.engine, connector.config, path));
    if (!this.engine.closing.aborted) this.note(connector, attempt);
    if (attempt.status === "failed") throw new Error(attempt.error);
    return text;
  }
}

/** Of what comes in. */
const longestText = 20_000;
