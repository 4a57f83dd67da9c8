import { isChannelAdmin, vouchesFor } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import { joinChannel, leaveChannel } from "../channels/membership";
import type { Message } from "../channels/messages";
import { mentionedNames } from "../channels/post-message";
import { newId, newSecret, slugOf } from "../core/ids";
import { hashOfKey } from "../core/passwords";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { type Agent, usualAgent } from "../people/agents";
import type { Person } from "../people/people";
import { Deliveries } from "./deliveries";
import { type ExternalAgent, mostInChannel, type Readiness, refuse } from "./external-agent";

export interface ExternalAgentSettings {
  /** Whether Grok routines may be invited. */
  grok: boolean;
  /** Hosts on which a routine may live. */
  routineHosts: string[];
  /** Where agents outside reach this engine, if not at its address on this machine. */
  publicUrl?: string;
}

export interface NewExternalAgent {
  name: string;
  provider: string;
  description: string;
  transport: ExternalAgent["transport"];
  endpointUrl: string;
  routineKey?: string;
  invitedBy?: string;
}

/** A credential that the answer to one request shows, and no other ever will. */
export type OneTimeCredential = { secret: string } | { replyToken: string };

const routineChecks = ["flag", "key_readable", "url_allowed", "public_url_set"] as const;

/** A handle under which everybody would be mentioned is none for an agent. */
const takenSlugs = new Set(["channel", "here", "everyone"]);

const newReplyToken = () => `qrt_${newSecret()}`;

/** Agents that run outside and are reached from channels: who they are, where they belong and what opens them. */
export class ExternalAgents {
  readonly settings: ExternalAgentSettings = { grok: true, routineHosts: [] };
  /** Listed by the channel that they were invited into; registered ones belong to none. */
  readonly all: Records<ExternalAgent>;
  readonly deliveries: Deliveries;

  constructor(private readonly engine: Engine) {
    this.all = recordsOf(engine.store, "external_agent");
    this.deliveries = new Deliveries(engine);
  }

  get publicUrl(): string {
    return (this.settings.publicUrl ?? this.engine.addresses.http).replace(/\/+$/, "");
  }

  replyAddress(agentId: string): string {
    return `${this.publicUrl}/external-agents/${agentId}/replies`;
  }

  /** Those that are members of a channel, oldest first. */
  inChannel(channel: Channel): ExternalAgent[] {
    return this.engine.channels.members(channel.id, "agent").flatMap(({ member_id }) => this.all.get(member_id) ?? []);
  }

  /** Registered ones that this person may bring into a channel of theirs. */
  offeredTo({ role }: Person): Agent[] {
    return this.all
      .list("")
      .filter(({ status, availability }) => status === "active" && (availability === "open" || role === "admin"))
      .flatMap(({ id }) => this.engine.agents.find(id) ?? []);
  }

  private freeSlug(name: string): string {
    const wanted = slugOf(name, "agent");
    const people = new Set(this.engine.people.all().map(({ slug }) => slug));
    for (let number = 1; ; number++) {
      const slug = number === 1 ? wanted : `${wanted}-${number}`;
      if (!takenSlugs.has(slug) && !people.has(slug) && !this.engine.agents.find(slug)) return slug;
    }
  }

  /** Makes an agent that belongs to one channel, or one that is registered for any number of them. */
  create(
    { name, description, provider, transport, endpointUrl, routineKey, invitedBy }: NewExternalAgent,
    place: Channel | "open" | "admin_only",
  ): { agent: Agent; external: ExternalAgent } & OneTimeCredential {
    const { sealed, agents, store } = this.engine;
    const channel = typeof place === "string" ? null : place;
    const credential: OneTimeCredential =
      transport === "grok_routine" ? { replyToken: newReplyToken() } : { secret: `xa_sec_${newSecret()}` };
    const agent: Agent = {
      ...usualAgent,
      ...{ id: newId("agt"), slug: this.freeSlug(name), name, description, model: "", system_prompt: "" },
      llm_loop: "webhook",
    };
    const external: ExternalAgent = {
      id: agent.id,
      provider,
      transport,
      endpoint_url: endpointUrl,
      channel_id: channel?.id ?? null,
      invited_by: invitedBy,
      availability: typeof place === "string" ? place : "admin_only",
      status: "active",
      readiness: "unknown",
      readiness_detail: "",
      connector_seen_at: null,
      created_at: new Date().toISOString(),
      secret: "secret" in credential ? sealed.seal(credential.secret) : null,
      routine_key: routineKey ? sealed.seal(routineKey) : null,
      reply_token_hash: "replyToken" in credential ? hashOfKey(credential.replyToken) : null,
    };
    store.write(() => {
      if (channel) this.refuseFull(channel);
      agents.save(agent);
      this.all.put(channel?.id ?? "", external);
      if (channel) joinChannel(this.engine, channel, { id: agent.id, type: "agent" }, name);
    });
    return { agent, external, ...credential };
  }

  /** What the stand-in of an agent outside would have been told by who invited it. */
  secretOf(agentId: string): string | null {
    return this.engine.sealed.open(this.all.get(agentId)?.secret ?? "");
  }

  private refuseFull(channel: Channel): void {
    if (this.inChannel(channel).filter(({ status }) => status === "active").length >= mostInChannel)
      throw refuse("external_agent_limit");
  }

  change(id: string, changes: Partial<ExternalAgent>): void {
    const agent = this.all.get(id);
    if (!agent) return;
    const changed = { ...agent, ...changes };
    const { store, channels, hub } = this.engine;
    store.write(() => {
      this.all.put(agent.channel_id ?? "", changed);
      if (changed.status === agent.status && changed.readiness === agent.readiness) return;
      for (const channel of channels.ofMember(id)) hub.publish(channel.id, { type: "members_changed" });
    });
  }

  setReadiness(id: string, readiness: Readiness, readiness_detail: string): void {
    if (this.all.get(id)?.status === "active") this.change(id, { readiness, readiness_detail });
  }

  /** Brings a registered agent into a channel. Answers false where it is a member already. */
  attach(person: Person, channel: Channel, agentId: string): boolean {
    const external = this.all.get(agentId);
    if (external?.channel_id !== null) throw refuse("bot_not_found");
    if (person.role !== "admin") {
      if (external.availability === "admin_only") throw refuse("bot_admin_only");
      if (!isChannelAdmin(this.engine, person, channel)) throw refuse("channel_admin_only");
    }
    if (external.status === "revoked") throw refuse("binding_revoked");
    if (this.engine.channels.member(channel.id, agentId)) return false;
    const name = this.engine.agents.find(agentId)?.name ?? "";
    this.engine.store.write(() => {
      this.refuseFull(channel);
      joinChannel(this.engine, channel, { id: agentId, type: "agent" }, name);
    });
    return true;
  }

  /** Takes an agent out of a channel. One that was invited into it has nowhere else to be, and is revoked. */
  leave(channel: Channel, agentId: string): { alreadyRemoved: boolean; revoked: boolean } {
    const external = this.all.get(agentId);
    if (!external) throw refuse("agent_not_found");
    const isMember = this.engine.channels.member(channel.id, agentId) !== undefined;
    const revoked = isMember && external.channel_id !== null;
    this.engine.store.write(() => {
      this.deliveries.expire(agentId, channel.id);
      if (revoked) this.revoke(agentId);
      if (isMember) leaveChannel(this.engine, channel, agentId);
    });
    return { alreadyRemoved: !isMember, revoked };
  }

  /** Ends an agent for good. It stays where its words are, and is a member until somebody removes it. */
  revoke(agentId: string): void {
    this.engine.store.write(() => {
      this.deliveries.expire(agentId);
      this.change(agentId, {
        ...{ status: "revoked", readiness: "disabled", readiness_detail: "" },
        ...{ secret: null, routine_key: null, reply_token_hash: null },
      });
      const agent = this.engine.agents.find(agentId);
      if (agent) this.engine.agents.save({ ...agent, status: "archived" });
    });
  }

  /** Revokes an agent and takes it out of all its channels; answers how many these were. */
  revokeEverywhere(agentId: string): number {
    return this.engine.store.write(() => {
      const channels = this.engine.channels.ofMember(agentId);
      this.revoke(agentId);
      for (const channel of channels) leaveChannel(this.engine, channel, agentId);
      return channels.length;
    });
  }

  rotateToken(external: ExternalAgent): string {
    this.refuseUnlessRoutine(external);
    const replyToken = newReplyToken();
    this.change(external.id, { reply_token_hash: hashOfKey(replyToken) });
    return replyToken;
  }

  /** After a new key or address it has to show again that it can answer. */
  updateRoutine(external: ExternalAgent, { routineKey, endpointUrl }: { routineKey?: string; endpointUrl?: string }) {
    this.refuseUnlessRoutine(external);
    if (!routineKey && !endpointUrl) throw refuse("nothing_to_update");
    this.change(external.id, {
      ...(routineKey && { routine_key: this.engine.sealed.seal(routineKey) }),
      ...(endpointUrl && { endpoint_url: endpointUrl }),
      ...{ readiness: "unknown", readiness_detail: "" },
    });
  }

  private refuseUnlessRoutine({ status, transport }: ExternalAgent): void {
    if (transport !== "grok_routine") throw refuse("not_grok_binding");
    if (status === "revoked") throw refuse("binding_revoked");
    if (!this.settings.grok) throw refuse("feature_disabled");
  }

  /** Tries an agent: a webhook gets a signed request, of a routine only the settings are looked at. */
  async check(external: ExternalAgent, channel?: Channel) {
    if (external.status === "revoked") throw refuse("binding_revoked");
    if (external.transport === "signed_webhook") {
      const { httpStatus, detail } = await this.deliveries.probe(external, channel);
      const readiness = this.all.get(external.id)?.readiness ?? "unknown";
      return { readiness, detail, ...(httpStatus !== undefined && { httpStatus }) };
    }
    const preflight: Record<(typeof routineChecks)[number], boolean> = {
      flag: this.settings.grok,
      key_readable: this.engine.sealed.open(external.routine_key ?? "") !== null,
      url_allowed: this.settings.routineHosts.includes(new URL(external.endpoint_url).hostname),
      public_url_set: this.publicUrl !== "",
    };
    const failed = routineChecks.find((name) => !preflight[name]);
    const detail = failed ? `preflight_failed:${failed}` : "preflight_ok";
    this.setReadiness(external.id, external.readiness, detail);
    return { readiness: external.readiness, detail, preflight, connectorSeenAt: external.connector_seen_at };
  }

  /** Sends a person's message to the agents that it mentions by name. */
  hear(channel: Channel, message: Message): void {
    if (message.author_type !== "user") return;
    const mentioned = mentionedNames(message.content);
    if (!mentioned.size) return;
    for (const external of this.inChannel(channel)) {
      const slug = this.engine.agents.find(external.id)?.slug ?? "";
      if (external.status !== "active" || !mentioned.has(slug)) continue;
      const inviter = this.engine.people.byId(external.invited_by ?? "");
      // Administrators may invite one where they aren't themselves.
      const mayStay =
        vouchesFor(this.engine, external.invited_by, channel) ||
        (inviter?.status === "active" && inviter.role === "admin");
      // Another member may invite one of their own.
      if (mayStay) this.deliveries.add(external, message);
      else this.leave(channel, external.id);
    }
  }
}
