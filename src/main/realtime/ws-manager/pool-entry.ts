import type { ConnectionState } from "../../../shared/bridge";
import type { UnknownRecord } from "../../../shared/is-record";
import type { Clock, TimerHandle } from "../../clock";
import type { HostSocket } from "../../egress/egress";
import type { ChannelNotification } from "../../notifications/notification-manager";
import type { OfflineReplay } from "../offline-replay";
import type { SessionFrames } from "./session-frames";

/** One attempt to keep a channel connected. What belongs to an attempt that was replaced finds another entry in its place. */
export interface ChannelPoolEntry {
  readonly slug: string;
  /** As the engine last told it: by the next socket, another channel may have the slug. */
  channelId: string;
  /** What notifications call it; for a direct message the other person. */
  readonly channelName: string;
  readonly isDm: boolean;
  status: ConnectionState;
  ws: HostSocket | null;
  /** The last frame that the client held when this socket was opened. */
  resumeSince: number | null;
  /** Set once a hole in the stream made this socket resume: all else that comes on it comes again. */
  gapResume: boolean;
  replay: OfflineReplay | null;
  /** What the engine last said of who is there; a page that opens later has not heard it. */
  presence: UnknownRecord | null;
  /** The same of the work that agents do there. */
  sessions: SessionFrames;
  unreadCount: number;
  /** Questions that were asked while the socket was away; the rest of what was missed may answer them. */
  readonly missedQuestions: Map<unknown, ChannelNotification>;
  reconnectAttempt: number;
  reconnectTimer: TimerHandle | null;
  /** Runs after a rate-limit close until the next socket has proved itself. */
  healthyTimer: TimerHandle | null;
  /** Pings an open socket; ends one that does not open. */
  pulseTimer: TimerHandle | null;
  /** Runs from a command until the other side has shown that it is there. */
  answerTimer: TimerHandle | null;
  /** The number of the ping whose answer ends that wait. */
  lastPing: number;
  /** What the longest text before it may need on a slow line, in ms. */
  timeToArrive: number;
  /** When something last came on the socket. */
  heardAt: number;
  /** The status with which the server refused the socket. */
  upgradeStatus: number | null;
  /** The least wait that the server asked for with a refused ticket. */
  retryAfterMs: number | null;
  minDelayMs: number;
}

/** Ends what runs for a socket that has closed. */
export function stopSocketWork(entry: ChannelPoolEntry, clock: Clock): void {
  entry.replay?.stop();
  entry.replay = null;
  clock.clearTimer(entry.healthyTimer);
  clock.clearTimer(entry.pulseTimer);
  clock.clearTimer(entry.answerTimer);
  entry.healthyTimer = null;
  entry.pulseTimer = null;
  entry.answerTimer = null;
}

export function cancelReconnect(entry: ChannelPoolEntry, clock: Clock): void {
  clock.clearTimer(entry.reconnectTimer);
  entry.reconnectTimer = null;
}
