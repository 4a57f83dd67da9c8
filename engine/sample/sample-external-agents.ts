/*
 * Registers sample agents that live outside the engine and reaches them over webhooks. For each
 * guest, fillExternalAgents creates the agent, makes it a member of the channel, and then writes
 * the facts that creation does not take. A recalled answer and a revocation follow last, as both
 * need the agent's id.
 */
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { ExternalAgent } from "../external-agents/external-agent";
import { USUAL_TOOL_PORTS } from "../outside/outside-tools";
import { momentOf } from "./moments";

interface Guest extends Partial<ExternalAgent> {
  name: string;
  description: string;
  /** Hours since its last answer. */
  answered?: string;
  /**
   * Such a guest is created as "open" instead of "admin_only", and its record gets no
   * `channel_id`, though it still joins the channel as a member.
   */
  isRegistered?: boolean;
}

/** The first of them answers: `outside/guest-agent.ts` stands in for it. */
const guests: Guest[] = [
  {
    name: "Rebwart",
    provider: "Rebstock Labs",
    description: "Knows which vines stand where, and what they were sprayed with",
    readiness: "connected",
    answered: "3h",
  },
  {
    name: "Cellar hand",
    provider: "xAI",
    description: "Watches the tanks of the growers' cellar",
    transport: "grok_routine",
    endpoint_url: "https://routines.kelterhaus.example/r/9f31",
  },
  { name: "Harvest clerk", provider: "Rebstock Labs", description: "Counted last autumn's crates", status: "revoked" },
  {
    name: "Road watch",
    provider: "Strassenmeisterei",
    description: "Knows which roads up the slope are closed",
    isRegistered: true,
  },
];

/** Agents of the growers' own, in the channel where the growers' stations are looked after. */
export function fillExternalAgents(engine: Engine, now: number): void {
  const { channels, externalAgents } = engine;
  const channel = channels.bySlug("field-support");
  if (!channel) return;
  for (const [index, { name, description, answered, isRegistered, ...facts }] of guests.entries()) {
    // `status` is kept out of `rest` so that it is not simply written as a field: a revoked guest
    // goes through `revoke` at the end of the loop.
    const { transport = "signed_webhook", provider = "", status, ...rest } = facts;
    // A guest without an address of its own gets one on this machine, at the usual guest port.
    const endpointUrl = facts.endpoint_url ?? `https://127.0.0.1:${USUAL_TOOL_PORTS.guest}/hook`;
    const routineKey = transport === "grok_routine" ? newId("key") : undefined;
    const { agent } = externalAgents.create(
      { name, description, provider, transport, endpointUrl, routineKey },
      isRegistered ? "open" : "admin_only",
    );
    // The index becomes the last digit of the minute: 10:00 for the first guest, 10:03 for the
    // fourth. This holds for at most ten guests.
    const joinedAt = momentOf(`9d 10:0${index}`, now);
    channels.addMember(channel.id, { id: agent.id, type: "agent", joinedAt });
    externalAgents.change(agent.id, { ...rest, created_at: joinedAt, channel_id: isRegistered ? null : channel.id });
    if (answered) externalAgents.deliveries.recall(agent.id, channel.id, momentOf(answered, now));
    if (status === "revoked") externalAgents.revoke(agent.id);
  }
}
