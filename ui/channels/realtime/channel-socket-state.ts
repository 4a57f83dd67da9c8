import type { ApprovalRecord, AskUserPayload } from "../../agents";
import type { ChannelMessage, MessageReaction, ReadMarker } from "../record";

export type ChannelConnectionState = "connecting" | "connected" | "reconnecting" | "offline";

/** What an agent has written so far in its running turn. */
export interface StreamingAgent {
  text: string;
  parentId: string | null;
}

export interface TypingUser {
  name: string;
  parentId: string | null;
}

export interface ActiveToolCall {
  agentSlug: string;
  toolName: string;
  args?: unknown;
  /** Absent while the tool runs. */
  result?: unknown;
  isError?: boolean;
  parentId: string | null;
  timestamp: number;
}

export interface PendingAskUser {
  requestId: string;
  agentSlug: string;
  payload: AskUserPayload;
  resolved?: boolean;
  resolvedBy?: string;
  resolvedValue?: string;
  resolvedSkipped?: boolean;
  resolvedAnswers?: Record<string, string | null>;
}

/** A coding agent's question whether it may use a tool. */
export interface PendingClaudePermission extends ApprovalRecord {
  /** Who set the agent to work and may answer, besides the channel's admins. Absent where the engine doesn't say. */
  startedBy?: string | null;
}

export interface AgentSessionStep {
  id: string;
  title?: string;
  description?: string;
  status?: string;
  output?: string;
  error?: string;
  duration_ms?: number;
}

export interface AgentSession {
  id: string;
  title?: string;
  description?: string;
  agent_name?: string;
  status?: string;
  total_steps?: number;
  completed_steps?: number;
  created_at?: string;
  steps?: AgentSessionStep[];
  result?: string;
  error?: string;
}

export interface MessageEdit {
  content: string;
  editedAt: string;
}

/** Each change makes a new map or list and leaves the others as they are, so that readers can compare them. */
export interface ChannelSocketState {
  /** The host has this channel's socket open. */
  connected: boolean;
  connectionState: ChannelConnectionState;
  connectionCount: number;
  /** User id to name. */
  onlineUsers: ReadonlyMap<string, string>;
  /** Agents that are no members may be mentioned. */
  reachabilityEnabled: boolean;
  /** A new topic, since the screen is open. */
  topic: string | undefined;
  /** Who has read the channel meanwhile, by user id. */
  readers: ReadonlyMap<string, ReadMarker>;
  /** These two rise with each change, whoever made it. */
  membersVersion: number;
  pinsVersion: number;
  /** A reconnect replays missed frames, so that the history need not be loaded again. */
  cursorReplay: boolean;
  /** Rises each time the history must be loaded again. */
  historyResync: number;
  /** Top-level messages and replies together. */
  messages: ChannelMessage[];
  /** By agent slug. */
  streamingAgents: ReadonlyMap<string, StreamingAgent>;
  /** By user id. */
  typingUsers: ReadonlyMap<string, TypingUser>;
  /** By agent slug. */
  activeToolCalls: ReadonlyMap<string, ActiveToolCall>;
  /** By request id. */
  pendingAskUsers: ReadonlyMap<string, PendingAskUser>;
  /** By the JSON text of the request id. */
  pendingPermissions: ReadonlyMap<string, PendingClaudePermission>;
  /** By session id, in order of arrival. */
  sessions: ReadonlyMap<string, AgentSession>;
  /** These four hold what became of messages that the list above may lack, such as a thread's older replies. */
  reactionsByMessage: ReadonlyMap<string, MessageReaction[]>;
  editsByMessage: ReadonlyMap<string, MessageEdit>;
  pinsByMessage: ReadonlyMap<string, Pick<ChannelMessage, "isPinned">>;
  deletedIds: ReadonlySet<string>;
}

export const INITIAL_CHANNEL_STATE: ChannelSocketState = {
  connected: false,
  connectionState: "connecting",
  connectionCount: 0,
  onlineUsers: new Map(),
  reachabilityEnabled: false,
  topic: undefined,
  readers: new Map(),
  membersVersion: 0,
  pinsVersion: 0,
  cursorReplay: false,
  historyResync: 0,
  messages: [],
  streamingAgents: new Map(),
  typingUsers: new Map(),
  activeToolCalls: new Map(),
  pendingAskUsers: new Map(),
  pendingPermissions: new Map(),
  sessions: new Map(),
  reactionsByMessage: new Map(),
  editsByMessage: new Map(),
  pinsByMessage: new Map(),
  deletedIds: new Set(),
};

export function withEntry<K, V>(map: ReadonlyMap<K, V>, key: K, value: V): ReadonlyMap<K, V> {
  return new Map(map).set(key, value);
}

/** The same map when it has no such entry. */
export function withoutEntry<K, V>(map: ReadonlyMap<K, V>, key: K): ReadonlyMap<K, V> {
  if (!map.has(key)) return map;
  const rest = new Map(map);
  rest.delete(key);
  return rest;
}
