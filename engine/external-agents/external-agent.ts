import { Refusal } from "../core/refusal";

export type Transport = "signed_webhook" | "grok_routine";

export type Readiness = "unknown" | "connected" | "needs_auth" | "degraded" | "offline" | "disabled";

/** What is known of an agent that runs outside, beside its name and slug, which it has as every agent does. */
export interface ExternalAgent {
  /** The agent's. */
  id: string;
  provider: string;
  transport: Transport;
  endpoint_url: string;
  /** The one that it was invited into and belongs to; null for a bot that is registered for any number of them. */
  channel_id: string | null;
  /** Who reads along through it. */
  invited_by?: string;
  /** Who may bring a registered one into channels. */
  availability: "open" | "admin_only";
  status: "active" | "revoked";
  readiness: Readiness;
  readiness_detail: string;
  /** When its routine last used the tools that it answers with. */
  connector_seen_at: string | null;
  created_at: string;
  /** Sealed. Signs what goes to a webhook and what comes back. */
  secret: string | null;
  /** Sealed. What a routine wants to be called with. */
  routine_key: string | null;
  /** Of the token with which a routine answers. */
  reply_token_hash: string | null;
}

/** One mention on its way to an agent, and what came of it. */
export interface ExternalRun {
  id: string;
  agent_id: string;
  channel_id: string;
  /** The message that begins the thread in which the answer belongs. */
  thread_id: string;
  /** The mention itself; missing in runs of a time before it was kept. */
  message_id?: string;
  status: "dispatching" | "accepted" | "acceptance_unknown" | "rejected" | "completed" | "failed" | "expired";
  at: string;
  updated_at: string;
  expires_at: string;
  /** Of the answer, to know a repeated one. */
  answer_hash: string | null;
}

/** What others read of the id: a bot has one of its own. */
export const botIdOf = (agentId: string): string => agentId.replace(/^agt_/, "bot_");
export const agentIdOf = (botId: string): string => botId.replace(/^bot_/, "agt_");

export const mostInChannel = 10;

const refusals = {
  feature_disabled: [404, "Grok Bots are switched off on this server."],
  bot_not_found: [404, "External bot not found"],
  agent_not_found: [404, "External agent not found"],
  channel_not_found: [404, "Channel not found"],
  run_not_found: [404, "This agent has no such run."],
  grok_admin_only: [403, "Only system admins can invite a Grok Bot."],
  channel_admin_only: [403, "Only channel admins can do this."],
  bot_admin_only: [403, "Only system admins can manage this bot."],
  binding_revoked: [409, "This agent has been revoked."],
  not_grok_binding: [409, "Only Grok Bots have a reply token and routine key."],
  external_agent_limit: [409, `This channel already has the maximum of ${mostInChannel} external agents.`],
  channel_archived: [409, "This channel is closed. Nobody can be added to it."],
  run_closed: [409, "This run is over. Only its first answer counts, and only in time."],
  invalid_name: [400, "Enter a name of 1 to 80 characters."],
  invalid_provider: [400, "Enter a provider using letters, digits, spaces, dots, dashes or underscores."],
  invalid_description: [400, "Keep the description under 500 characters."],
  invalid_availability: [400, "Choose Open or Admin only."],
  invalid_transport: [400, "Choose a signed webhook or a Grok routine."],
  invalid_agent_id: [400, "The agent's id is missing."],
  invalid_scope: [400, "An agent can only be removed from this channel or revoked."],
  endpoint_required: [400, "Enter the HTTPS endpoint that will receive messages."],
  invalid_endpoint_url: [400, "Enter a valid https URL without credentials."],
  invalid_routine_webhook_url: [400, "Enter a valid https URL without credentials, a query string or a fragment."],
  routine_key_required: [400, "Enter a routine key of up to 512 characters."],
  nothing_to_update: [400, "Nothing changed."],
  grok_routine_hosts_unset: [400, "No routine host is allowed on this server yet. Ask an operator to add it."],
  grok_routine_host_not_allowed: [
    400,
    "That routine host isn't on this server's allowlist. Ask an operator to add it.",
  ],
  dm_not_supported: [400, "External agents cannot join direct messages."],
  invalid_reply: [400, "Send the run's id and a text, or what went wrong."],
  stale_timestamp: [401, "The timestamp is missing or too old. Sign the request at the moment of sending it."],
  invalid_signature: [401, "The signature does not fit."],
  invalid_token: [401, "This reply token does not work."],
} satisfies Record<string, [status: number, text: string]>;

/** Programs tell refusals apart by their code, people by their text. */
export function refuse(code: keyof typeof refusals): Refusal {
  const [status, text] = refusals[code];
  return new Refusal(status, text, { code });
}
