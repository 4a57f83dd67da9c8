/*
 * Asks the engine for a turn's tool ticket and turns whatever comes back into an outcome that the
 * turn can go on with. mintRelayGrant sends the request and sorts the answers by status; the body
 * of a 200 passes through parseRelayGrant to readGrant, which gives a checked grant or a reason as
 * plain text. That reason ends up in the note for the reply, while the log gets a line of its own.
 * relayMcpConfig later turns a grant into configuration text.
 */
import { isRecord, type UnknownRecord } from "../shared/is-record";
import { askEngine } from "./engine-requests";
import type { HarnessDesk, LaunchContext } from "./launch-contract";

/** A ticket with which Claude Code may call the agent's workspace tools, for one turn. */
export interface RelayGrant {
  url: string;
  serverAlias: string;
  ticket: string;
  expiresAtMs: number;
  allowedTools: string[];
  maxTurns: number;
}

export type RelayOutcome =
  | { kind: "granted"; grant: RelayGrant }
  /** The turn runs without tools, and its reply says why. */
  | { kind: "degraded"; note: string }
  | { kind: "none" };

export const RELAY_MIN_REMAINING_MS = 15_000;
const MAX_TICKET_CHARS = 4_096;
const MAX_ALLOWED_TOOLS = 128;
const DEFAULT_MAX_TURNS = 8;
const MAX_TURNS_CEILING = 16;

const TICKET = /^[A-Za-z0-9_-]+\.[A-Za-z0-9_-]+\.[A-Za-z0-9_-]+$/;
const ALIAS = /^[A-Za-z0-9_-]{1,32}$/;
/**
 * Tested on what follows the prefix, so a whole tool name may be longer than 128 characters.
 */
const TOOL_NAME = /^[A-Za-z0-9_.-]{1,128}$/;

export const degradedNote = (reason: string) => `Note: workspace tools were not available for this reply (${reason}).`;
export const expiredMidTurnNote = () =>
  "Note: the workspace tool session expired during this reply (tool access is limited to 5 minutes per turn), so later tool calls may have been unavailable.";

export const EXPIRED = "the relay ticket had already expired";
const MALFORMED = "the relay grant was malformed";
const NO_TOOLS = "the relay grant listed no usable tools";

function maxTurnsOf(given: unknown): number {
  // A missing, fractional or non-positive number gives 8, while 20 is accepted and cut to 16.
  if (typeof given !== "number" || !Number.isInteger(given) || given < 1) return DEFAULT_MAX_TURNS;
  return Math.min(given, MAX_TURNS_CEILING);
}

/** Gives the grant, or why it can't be used. The ticket may only go to this engine, for this turn. */
function readGrant(relay: UnknownRecord, context: LaunchContext, turnId: string, now: number): RelayGrant | string {
  const { ticket, expires_at: expiry, server_alias: alias, allowed_tools: tools } = relay;
  // The length comes first, so that the pattern never runs over an overlong text.
  if (typeof ticket !== "string" || ticket.length > MAX_TICKET_CHARS || !TICKET.test(ticket)) return MALFORMED;
  const expiresAtMs = typeof expiry === "string" ? Date.parse(expiry) : Number.NaN;
  // Needed before the comparison below: NaN is less than nothing, so an unreadable expiry would
  // otherwise pass as still valid.
  if (Number.isNaN(expiresAtMs)) return MALFORMED;
  // With now at 100,000, an expiry of 114,999 is refused and one of 115,000 is accepted.
  if (expiresAtMs < now + RELAY_MIN_REMAINING_MS) return EXPIRED;
  // Built from the engine's own origin and compared as a whole, so the answer can't choose where
  // the ticket goes. The turn "a/b" ends as "a%2Fb".
  const url = `${new URL(context.engineUrl).origin}/api/mcp-relay/${encodeURIComponent(turnId)}`;
  if (relay.url !== url) return "the relay endpoint did not match the engine";
  if (typeof alias !== "string" || !ALIAS.test(alias) || !Array.isArray(tools)) return MALFORMED;
  const prefix = `mcp__${alias}__`;
  const isUsable = (tool: unknown): tool is string =>
    typeof tool === "string" && tool.startsWith(prefix) && TOOL_NAME.test(tool.slice(prefix.length));
  // Duplicates fall away before the count, so the limit holds for distinct names.
  const allowedTools = [...new Set<unknown>(tools)];
  // One unusable name refuses the whole list; it isn't just left out.
  if (allowedTools.length === 0 || allowedTools.length > MAX_ALLOWED_TOOLS || !allowedTools.every(isUsable))
    return NO_TOOLS;
  return { url, serverAlias: alias, ticket, expiresAtMs, allowedTools, maxTurns: maxTurnsOf(relay.max_turns) };
}

export function parseRelayGrant(body: unknown, context: LaunchContext, turnId: string, now: number): RelayOutcome {
  const relay = isRecord(body) ? body.relay : undefined;
  const grant = isRecord(relay) ? readGrant(relay, context, turnId, now) : "the engine returned no relay grant";
  return typeof grant === "string" ? { kind: "degraded", note: degradedNote(grant) } : { kind: "granted", grant };
}

const REFUSED = new Map([
  [401, "the tool session was refused"],
  [403, "the tool session was refused"],
  [409, "the tool session could not be granted for this turn"],
]);

/** Whatever goes wrong here costs the turn its tools and nothing else. */
export async function mintRelayGrant(
  context: LaunchContext,
  turnId: string,
  { fetch, log, now }: Pick<HarnessDesk, "fetch" | "log"> & { now(): number },
): Promise<RelayOutcome> {
  const degraded = (line: string, reason: string): RelayOutcome => {
    log(`turn ${turnId}: ${line} - running without workspace tools`);
    return { kind: "degraded", note: degradedNote(reason) };
  };
  // A rejected request becomes null here and so ends as a degraded turn, not as an error for the
  // caller.
  const answer = await askEngine(context, `/turns/${encodeURIComponent(turnId)}/relay`, {}, fetch).catch(() => null);
  if (!answer) return degraded("relay mint unreachable", "the engine could not be reached for a tool session");
  const { status, body } = answer;
  // These two give no note, so the reply says nothing about tools.
  if (status === 204 || status === 404) return { kind: "none" };
  if (status !== 200)
    return degraded(`relay mint refused (${status})`, REFUSED.get(status) ?? "the tool session was unavailable");
  // The clock is read after the answer has come, so time spent waiting counts against the ticket.
  const outcome = parseRelayGrant(body, context, turnId, now());
  if (outcome.kind === "degraded")
    log(`turn ${turnId}: relay grant rejected locally - running without workspace tools`);
  return outcome;
}

/** What Claude Code reads to reach the tools; it holds the ticket. */
export const relayMcpConfig = ({ serverAlias, url, ticket }: RelayGrant): string =>
  JSON.stringify({
    mcpServers: { [serverAlias]: { type: "http", url, headers: { Authorization: `Bearer ${ticket}` } } },
  });
