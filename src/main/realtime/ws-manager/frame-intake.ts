/*
 * Turns the raw text of a channel socket into pushes to the pages, unread counts and
 * notifications. A frame is parsed, settles queued sends, and is then judged by the pool's
 * cursors, which drop repeats and detect holes. What is accepted updates the entry's presence,
 * sessions and kept changes before it goes to the pages and is announced. The entry carries the
 * state between frames, above all gapResume and the questions missed while offline.
 */
import { isRecord, type UnknownRecord } from "../../../shared/is-record";
import { messageOf } from "../../../shared/message-of";
import { bestEffort } from "../../best-effort";
import { log } from "../../egress/log";
import type { showNotification } from "../../notifications/notification-manager";
import { forgetChange, isAgentDemoted, storedUserId } from "../../store/local-store";
import { liveMainWindow } from "../../windows/main-window-rule";
import { pushToWindows } from "../../windows/push-to-windows";
import { effectOfFrame } from "./frame-effect";
import type { ChannelPoolEntry } from "./pool-entry";
import { noteSessionFrame } from "./session-frames";
import type { SocketPool } from "./socket-pool";
import { isStop, settleChanges } from "./unheard-changes";

export interface FrameAudience {
  /** The channel that the pages last reported as shown. */
  activeChannel(): string | null;
  notify: typeof showNotification;
}

export const reader = { userId: storedUserId, isAgentDemoted };

/** Takes what comes on a channel's socket: each frame reaches the pages once, and in the stream's order. */
export function receiveFrame(pool: SocketPool, audience: FrameAudience, entry: ChannelPoolEntry, text: string): void {
  const frame = parseFrame(text);
  if (!frame) return;
  // Comes before the checks that may drop the frame: an acknowledgement counts even on a socket
  // that is being given up.
  settleQueuedSend(entry, frame);
  // Once a hole is found, later frames of this socket must not reach the cursors. With the cursor
  // at 5, the frames 8, 9, 10 and 11 would count as four holes in a row and give up the stream
  // without one resume.
  if (entry.gapResume) return;

  const { slug, resumeSince } = entry;
  const { accept, gap } = pool.cursors.observe(slug, frame, resumeSince);
  if (gap && !gap.giveUp) {
    entry.gapResume = true;
    log.warn(`[ws-manager] #${slug} stream gap (cursor ${gap.after}, got ${gap.got}); resuming`);
    entry.ws?.terminate();
    return;
  }
  // The cursor already stands at gap.got, while the pages are told the last number before the
  // hole. The frame itself is accepted and follows below.
  if (gap) {
    log.warn(`[ws-manager] #${slug} stream gap persists after resumes; requesting history refetch`);
    const lost = { type: "cursor_expired", snapshot_required: true, reason: "gap_unrecoverable", streamSeq: gap.after };
    pushToWindows("qor:channel-event", { slug, ...lost });
  }
  if (!accept) return;
  if (frame.type === "connected" || frame.type === "presence") {
    // A frame that leaves out reachabilityEnabled keeps the value known before; connections and
    // presence are replaced even when absent.
    const { connections, presence, reachabilityEnabled = entry.presence?.reachabilityEnabled } = frame;
    entry.presence = { connections, presence, reachabilityEnabled };
  }
  noteSessionFrame(entry.sessions, frame);
  bestEffort(() => {
    settleChanges(slug, frame, resumeSince !== null);
    if (frame.type === "replay_complete") pool.repeatChanges(entry, isStop);
  });
  // The slug comes after the frame's own fields, so a frame cannot pass itself off as another
  // channel's.
  pushToWindows("qor:channel-event", { ...frame, slug, ...(frame.type === "connected" && { resumeSince }) });
  announce(pool, audience, entry, frame);
  // The replay has raised the local counts, and the engine's numbers hold the same messages.
  if (resumeSince !== null && (frame.type === "replay_complete" || frame.type === "cursor_expired"))
    pool.callHook((hooks) => hooks.onReconnect?.());
}

/** Null for what is no JSON object. */
function parseFrame(text: string): UnknownRecord | null {
  try {
    const frame: unknown = JSON.parse(text);
    return isRecord(frame) ? frame : null;
  } catch {
    return null;
  }
}

/** A queue that cannot be written to must not keep the frame from the pages; the message is then sent again under its key. */
function settleQueuedSend(entry: ChannelPoolEntry, frame: UnknownRecord): void {
  try {
    // An acknowledgement that the replay does not claim, or that comes while the entry has no
    // replay, belongs to a kept change, which can now be forgotten.
    if (!entry.replay?.onFrame(frame) && frame.type === "command_ack") forgetChange(String(frame.clientRequestId));
  } catch (error) {
    log.warn(`[ws-manager] #${entry.slug} queued send could not be settled:`, messageOf(error));
  }
}

function announce(pool: SocketPool, audience: FrameAudience, entry: ChannelPoolEntry, frame: UnknownRecord): void {
  const { slug, channelName, isDm, missedQuestions } = entry;
  const { countsAsUnread, notification } = effectOfFrame(frame, isDm, reader);
  if (countsAsUnread && !isViewed(pool, audience, slug)) entry.unreadCount++;
  // A question that was answered while the user was offline is replayed along with its resolution,
  // which removes it here before the replay's end would announce it.
  if (frame.type === "ask_user_resolved") missedQuestions.delete(frame.requestId);
  if (frame.type === "replay_complete" || frame.type === "cursor_expired") {
    for (const question of missedQuestions.values()) audience.notify(slug, channelName, question);
    missedQuestions.clear();
  }
  if (!notification) return;
  // A replayed question waits under its requestId until replay_complete or cursor_expired; a live
  // one is announced at once.
  if (frame.type === "ask_user" && frame.replayed === true) missedQuestions.set(frame.requestId, notification);
  else audience.notify(slug, channelName, notification);
}

function isViewed(pool: SocketPool, audience: FrameAudience, slug: string): boolean {
  const window = liveMainWindow(pool.session.getMainWindow);
  // All three must hold: a channel shown in a window without focus still gathers unread messages.
  return !!window?.isVisible() && window.isFocused() && audience.activeChannel() === slug;
}
