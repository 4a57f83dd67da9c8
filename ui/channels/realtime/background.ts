import { bridge, loadWhatFailed, perUser, takeEarlyChannelEvents } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { applyFrame } from "./apply-frame";
import { type ChannelLiveFrame, type LiveFrameOf, parseChannelFrame } from "./channel-frames";
import { type ChannelSocketState, INITIAL_CHANNEL_STATE } from "./channel-socket-state";
import { recordConnectionCard } from "./connection-cards";
import { giveBackWords } from "./deleted-messages";
import { deleteDiscarded } from "./discarded-sends";
import { settleLeftEdit } from "./left-edits";
import { permissionKey } from "./permission-prompts";
import { tellOfRefused } from "./refused-elsewhere";
import { tellOfPictures } from "./refused-pictures";
import { recordStoppedEffects } from "./stopped-effects";
import { giveBackStranded } from "./stranded-messages";
import { endWaitingAnswer, sendWaitingAnswers } from "./waiting-answers";

interface OpenRequest {
  request: LiveFrameOf<"claude_permission_request">;
  /** In milliseconds of `performance.now()`: the time of day may be set meanwhile. */
  askedAt: number;
}

interface Known {
  state: ChannelSocketState;
  /** By the JSON text of the request id: those that nobody has answered. */
  permissions: Map<string, OpenRequest>;
}

const FOLLOWED: readonly string[] = [
  "connected",
  "presence",
  "cursor_expired",
  "agent_token",
  "agent_tool_call",
  "agent_tool_result",
  "agent_complete",
  "claude_permission_request",
  "claude_permission_resolved",
  "claude_permission_cancelled",
  "session_created",
  "session_updated",
  "session_step",
  "session_complete",
  "session_deleted",
] satisfies ChannelLiveFrame["type"][];

/**
 * The host hands over the frames of all channels. Some are said only once, long before anybody looks at the channel:
 * who is there, what an agent has written so far, what it may not do without leave. They are kept for its screen.
 */
const channels = perUser(new Map<string, Known>());
let follows = false;

function knownOf(slug: string): Known {
  const known = channels.get(slug) ?? { state: INITIAL_CHANNEL_STATE, permissions: new Map() };
  channels.set(slug, known);
  return known;
}

export function followChannels(): void {
  const { onChannelEvent: subscribe, getConnectionStates } = bridge() ?? {};
  if (follows || !subscribe) return;
  follows = true;
  void getConnectionStates?.().then(
    (states) => {
      for (const [slug, state] of Object.entries(states)) if (state === "connected") knownOf(slug);
    },
    () => undefined,
  );
  const follow = (event: ChannelEvent) => {
    // These wait for a person, whichever channel is on screen.
    recordConnectionCard(event.slug, event);
    recordStoppedEffects(event.slug, event);
    if (event.type === "connected") {
      loadWhatFailed();
      sendWaitingAnswers(event.slug);
    }
    if (event.type === "command_ack") endWaitingAnswer(event.clientRequestId);
    deleteDiscarded(event);
    tellOfPictures(event);
    tellOfRefused(event);
    settleLeftEdit(event);
    if (event.type === "message_deleted") giveBackWords(event.slug, String(event.messageId));
    if (event.type === "stranded") void giveBackStranded(event.slug);
    const frame = FOLLOWED.includes(event.type) ? parseChannelFrame(event) : null;
    if (frame) note(event.slug, frame);
  };
  for (const event of takeEarlyChannelEvents()) follow(event);
  subscribe(follow);
}

function note(slug: string, frame: ChannelLiveFrame): void {
  const known = knownOf(slug);
  // What was written meanwhile is missing: the rest would begin in the middle of a sentence.
  const hasGap =
    frame.type === "cursor_expired" || (frame.type === "connected" && typeof frame.resumeSince !== "number");
  const { streamingAgents, activeToolCalls } = INITIAL_CHANNEL_STATE;
  const before = hasGap ? { ...known.state, streamingAgents, activeToolCalls } : known.state;
  known.state = { ...before, ...applyFrame(before, frame) };

  if (frame.type === "claude_permission_request") {
    const key = permissionKey(frame.requestId);
    if (!known.permissions.has(key)) known.permissions.set(key, { request: frame, askedAt: performance.now() });
  }
  for (const [key, { request }] of known.permissions)
    if (isSettledBy(frame, key, request)) known.permissions.delete(key);
}

function isSettledBy(
  frame: ChannelLiveFrame,
  key: string,
  { agentSlug, sessionId, session_id }: OpenRequest["request"],
) {
  switch (frame.type) {
    case "claude_permission_resolved":
    case "claude_permission_cancelled":
      return permissionKey(frame.requestId) === key;
    case "agent_complete":
      return !agentSlug || agentSlug === frame.agentSlug;
    case "session_complete":
    case "session_deleted":
      return (sessionId ?? session_id) === frame.sessionId;
    default:
      return false;
  }
}

/** Whether the channel had a connection since the page began, now or earlier. */
export const hasBeenConnected = (slug: string): boolean => channels.has(slug);

/** Whether the engine has said who is there. */
export const isPresenceKnown = (slug: string): boolean => (channels.get(slug)?.state.connectionCount ?? 0) > 0;

type Heard = Pick<
  ChannelSocketState,
  "connectionCount" | "onlineUsers" | "reachabilityEnabled" | "streamingAgents" | "activeToolCalls" | "sessions"
>;

/** What a screen of the channel has missed before it listened itself. */
export function heardSoFar(slug: string): Heard {
  const state = channels.get(slug)?.state ?? INITIAL_CHANNEL_STATE;
  const { connectionCount, onlineUsers, reachabilityEnabled, streamingAgents, sessions } = state;
  const running = [...state.activeToolCalls].filter(([, call]) => call.result === undefined);
  return {
    connectionCount,
    onlineUsers,
    reachabilityEnabled,
    streamingAgents,
    sessions,
    activeToolCalls: new Map(running),
  };
}

export const openPermissionRequests = (slug: string): OpenRequest[] => [
  ...(channels.get(slug)?.permissions.values() ?? []),
];
