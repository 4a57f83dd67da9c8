/*
 * Reads the engine's answer about what waits for a person into typed lists, trusting no field
 * before it is checked. parsePendingInteractions looks at the answer as a whole and hands each
 * list to readList, which runs the reader for that kind of entry. A reader gives null for an entry
 * that cannot be identified, and that entry alone is left out; other bad fields become null,
 * undefined or a default.
 */
import { listOf } from "@core";
import { type AskUserPayload, parseAskPayload } from "../ask-user";
import { asFields, type Fields, filledText } from "../wire-values";

/** A question in a channel that nobody has answered. */
export interface PendingAsk {
  requestId: string;
  channelId: string;
  channelSlug: string | null;
  agentSlug: string | null;
  agentName: string | null;
  title: string | null;
  payload: AskUserPayload | null;
  createdAt: string | null;
}

/** A question in a conversation with an agent. */
export interface PendingConversationAsk {
  requestId: string;
  conversationId: string;
  agentId: string;
  agentName: string | null;
  title: string | null;
  payload: AskUserPayload | null;
  createdAt: string | null;
  expiresAt: string | null;
}

/**
 * An approval needs no more than a valid id to be listed. An absent agent gives an empty agentId,
 * and an absent tool name gives "tool".
 */
export interface PendingApproval {
  id: string;
  agentId: string;
  toolName: string;
  /** What the call would do, for whoever has asked for it. */
  message: string | null;
  traceId: string | null;
  channelId: string | null;
  channelSlug: string | null;
  conversationId: string | null;
  /** The agent stands still until somebody decides. */
  parked: boolean;
  createdAt: string | null;
  expiresAt: string | null;
}

/** A coding agent's question whether it may use a tool, in the words of the frame that asked it. */
export interface PendingPermission {
  requestId: string;
  agentSlug?: string;
  toolName?: string;
  description?: string;
  startedBy?: string | null;
  /** For how long it has been open. */
  waitedMs: number;
}

export interface PendingInteractions {
  permissions: PendingPermission[];
  asks: PendingAsk[];
  conversationAsks: PendingConversationAsk[];
  approvals: PendingApproval[];
  hasMore: boolean;
  /** Whether an agent is at work in the conversation, where the engine says so. */
  isWorking?: boolean | undefined;
}

/**
 * Counted before the entries are read, so unusable ones use up places: of 120 entries the first
 * 100 are looked at.
 */
const MAX_ENTRIES = 100;
/**
 * One to 128 word characters, colons, dots or hyphens. "apr_1" passes; "apr/2" and "a b" do not,
 * and their entries are dropped.
 */
const ID = /^[\w:.-]{1,128}$/;

const idOf = (value: unknown): string | null => (typeof value === "string" && ID.test(value) ? value : null);

/**
 * flatMap lets an entry give one result or none, so a broken one doesn't cost the others their
 * place in the list. The order stays as the engine sent it, and duplicates stay in.
 */
const readList = <T>(list: unknown, read: (entry: Fields) => T | null): T[] =>
  listOf(list)
    .slice(0, MAX_ENTRIES)
    .flatMap((entry) => {
      const fields = asFields(entry);
      const parsed = fields && read(fields);
      return parsed ? [parsed] : [];
    });

/**
 * The part that questions in channels and in conversations have in common. A payload that cannot
 * be read is null and the question is kept; askPayloadOf later makes one from the title.
 */
const askOf = (ask: Fields) => ({
  agentName: filledText(ask.agent_name),
  title: filledText(ask.title),
  payload: parseAskPayload(ask.payload),
  createdAt: filledText(ask.created_at),
});

/**
 * Without a channel the question could not be matched to the place that shows it, so it is dropped
 * like one without a valid id.
 */
function channelAsk(ask: Fields): PendingAsk | null {
  const requestId = idOf(ask.request_id);
  const channelId = filledText(ask.channel_id);
  if (!requestId || !channelId) return null;
  const { channel_slug: channelSlug, agent_slug: agentSlug } = ask;
  return {
    requestId,
    channelId,
    channelSlug: filledText(channelSlug),
    agentSlug: filledText(agentSlug),
    ...askOf(ask),
  };
}

/**
 * The conversation is required, the agent is not: its id becomes an empty string.
 */
function conversationAsk(ask: Fields): PendingConversationAsk | null {
  const requestId = idOf(ask.request_id);
  const conversationId = filledText(ask.conversation_id);
  if (!requestId || !conversationId) return null;
  const agentId = filledText(ask.agent_id) ?? "";
  return { requestId, conversationId, agentId, expiresAt: filledText(ask.expires_at), ...askOf(ask) };
}

/**
 * Only a literal true makes an approval parked; the text "true" counts as false.
 */
function approval(entry: Fields): PendingApproval | null {
  const id = idOf(entry.id);
  if (!id) return null;
  return {
    id,
    agentId: filledText(entry.agent_id) ?? "",
    toolName: filledText(entry.tool_name) ?? "tool",
    message: filledText(entry.message),
    traceId: filledText(entry.trace_id),
    channelId: filledText(entry.channel_id),
    channelSlug: filledText(entry.channel_slug),
    conversationId: filledText(entry.conversation_id),
    parked: entry.parked === true,
    createdAt: filledText(entry.created_at),
    expiresAt: filledText(entry.expires_at),
  };
}

/**
 * These entries come with camelCase names, unlike the other three kinds. A startedBy of null is
 * kept apart from one that is absent or unusable, which becomes undefined.
 */
function permission(entry: Fields): PendingPermission | null {
  const requestId = idOf(entry.requestId);
  if (!requestId) return null;
  const { startedBy, waitedMs } = entry;
  return {
    requestId,
    agentSlug: filledText(entry.agentSlug) ?? undefined,
    toolName: filledText(entry.toolName) ?? undefined,
    description: filledText(entry.description) ?? undefined,
    startedBy: startedBy === null ? null : (filledText(startedBy) ?? undefined),
    waitedMs: typeof waitedMs === "number" ? waitedMs : 0,
  };
}

/** Null when the answer as a whole cannot be used. */
export function parsePendingInteractions(value: unknown): PendingInteractions | null {
  const answer = asFields(value);
  // asks and approvals must both be arrays, even if empty. The other lists may be missing and are
  // then empty.
  if (!answer || !Array.isArray(answer.asks) || !Array.isArray(answer.approvals)) return null;
  return {
    asks: readList(answer.asks, channelAsk),
    conversationAsks: readList(answer.conversation_asks, conversationAsk),
    permissions: readList(answer.permissions, permission),
    approvals: readList(answer.approvals, approval),
    hasMore: answer.has_more === true,
    isWorking: typeof answer.working === "boolean" ? answer.working : undefined,
  };
}
