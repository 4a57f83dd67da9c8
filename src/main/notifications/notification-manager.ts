/*
 * Decides whether an event may disturb the user, and if so shows a toast whose click brings up the
 * main window and sends it to the right place. Each exported function checks its request, the
 * user's settings and a throttle, then passes the worded toast and its navigation push to one
 * common function. The throttle's state lives in this module for as long as the process runs.
 * Passing it records the toast as shown, so it has to be the last check.
 */
import type {
  ApprovalGateRequest,
  CrewlineNotifyRequest,
  RunNotifyRequest,
  ScheduledNotifyRequest,
} from "../../shared/bridge";
import type { PushChannel } from "../../shared/bridge-channels";
import { desktop, type NotificationOptions } from "../../shell";
import { endsAtSignOut } from "../boot/lifetimes";
import { systemClock } from "../clock";
import { sendToRenderer } from "../egress/egress";
import { getActiveChannel } from "../realtime/active-channel";
import { assetPath } from "../store/app-settings";
import {
  isChannelMentionOnly,
  isChannelMuted,
  isDndActive,
  isNotificationsEnabled,
  storedUserId,
} from "../store/local-store";
import { focusMainWindow, mainAppWindow } from "../windows/main-app-window";
import {
  approvalToast,
  type ChannelNotification,
  channelToast,
  crewlineToast,
  runToast,
  scheduledToast,
} from "./notification-manager-texts";

export type { ChannelNotification } from "./notification-manager-texts";

const DEBOUNCE_MS = 2_000;
const URGENT_DEBOUNCE_MS = 10_000;
/**
 * Applies between any two approvals, on top of the 10 seconds for the same one.
 */
const APPROVAL_GLOBAL_MIN_MS = 3_000;

/** When a toast was last shown for a key. Prefixes keep tasks, runs and approvals apart from channel slugs. */
const lastOrdinary = new Map<string, number>();
/**
 * Kept apart from the ordinary times, so a message shown a second ago does not hold back an urgent
 * question in the same channel.
 */
const lastUrgent = new Map<string, number>();
/**
 * Minus infinity lets the first approval through whatever the clock reads.
 */
let lastApproval = Number.NEGATIVE_INFINITY;

/**
 * The limit itself is outside: with 2000 ms, a gap of 1999 is within and one of 2000 is not.
 */
const isWithin = (ms: number, last: number | undefined) => last !== undefined && systemClock.now() - last < ms;

/** True when the key may have a toast now, which is then taken as shown. */
function passesThrottle(key: string, isUrgent = false): boolean {
  const shown = isUrgent ? lastUrgent : lastOrdinary;
  if (isWithin(isUrgent ? URGENT_DEBOUNCE_MS : DEBOUNCE_MS, shown.get(key))) return false;
  shown.set(key, systemClock.now());
  return true;
}

const isQuiet = () => !isNotificationsEnabled() || isDndActive();

type Toast = Pick<NotificationOptions, "title" | "body" | "tag" | "timeout">;

// Some stand on the desktop until they are clicked, and would tell the next user what was written to the last.
endsAtSignOut("memory", "notifications", () => desktop().withdrawNotifications());

function show(toast: Toast, push: PushChannel, ...args: unknown[]): void {
  desktop().notify({
    ...toast,
    icon: assetPath("icon.png"),
    // The window is looked up at the click, not when the toast is shown, since a toast may stand
    // for a long time.
    onClick() {
      focusMainWindow();
      sendToRenderer(mainAppWindow(), push, ...args);
    },
  });
}

function flashMainWindow(): void {
  const window = mainAppWindow();
  if (window && !window.isFocused()) window.flashFrame(true);
}

function isBeingViewed(channelSlug: string): boolean {
  const window = mainAppWindow();
  // All three must hold: a channel left open in a window without focus still notifies.
  return !!window?.isVisible() && window.isFocused() && getActiveChannel() === channelSlug;
}

export function showNotification(channelSlug: string, channelName: string, notification: ChannelNotification): void {
  const { type, urgent = false, mentions = [], messageId = null, parentId = null } = notification;
  if (!urgent && isQuiet()) return;
  // Stands after the urgency check and applies to urgent notifications too.
  if (isChannelMuted(channelSlug)) return;
  if (type === "message" && isChannelMentionOnly(channelSlug)) {
    const userId = storedUserId();
    // Without a known user no mention can be matched, so the message is dropped.
    if (!userId || !mentions.includes(userId)) return;
  }
  if (isBeingViewed(channelSlug)) return;
  // Comes after all refusals, so that a dropped event does not silence the next one for 2 or 10
  // seconds.
  if (!passesThrottle(channelSlug, urgent)) return;

  // Null opens the channel without pointing at a message; a reply m2 in thread m1 gives both ids.
  const target = messageId || parentId ? { messageId, threadRootId: parentId } : null;
  show(channelToast(channelSlug, channelName, notification), "qor:navigate-channel", channelSlug, target);
  flashMainWindow();
}

/** Somebody waits for the user's leave, so neither the master switch nor quiet hours hold this back. */
export function showApprovalNotification(request: ApprovalGateRequest): void {
  const { approvalId, toolName } = request;
  if (!approvalId || !toolName) return;
  // The common gap is tested first, so an approval it refuses leaves its own key unmarked. If
  // approval 2 comes 1 second after approval 1 it is dropped, but asked again at 4 seconds it is
  // shown.
  if (isWithin(APPROVAL_GLOBAL_MIN_MS, lastApproval) || !passesThrottle(`appr:${approvalId}`, true)) return;
  lastApproval = systemClock.now();
  show(approvalToast(request), "qor:navigate-approvals", { approvalId });
  flashMainWindow();
}

export function showCrewlineNotification(request: CrewlineNotifyRequest): void {
  const { taskId } = request;
  if (!taskId || isQuiet() || !passesThrottle(`cwl:${taskId}`)) return;
  show(crewlineToast(request), "qor:navigate-crewline-task", taskId);
  flashMainWindow();
}

export function showRunNotification(request: RunNotifyRequest): void {
  const { traceId } = request;
  // The prefix keeps a run "a" from being throttled by a channel "a".
  if (!traceId || isQuiet() || !passesThrottle(`run:${traceId}`)) return;
  show(runToast(request), "qor:navigate-runs", traceId);
}

export function showScheduledNotification(request: ScheduledNotifyRequest): void {
  const { runId, taskId } = request;
  // Both ids are needed: the run's for the throttle and the tag, the task's for the click.
  if (!runId || !taskId || isQuiet() || !passesThrottle(`scheduled:${runId}`)) return;
  show(scheduledToast(request), "qor:navigate-scheduled", taskId);
}
