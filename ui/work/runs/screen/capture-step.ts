/*
 * Translates each capture answer into display and timing instructions, without state or side
 * effects of its own. A table holds what is fixed per state, laid over neutral defaults; the
 * function then adds what depends on the answer, such as the frame, the wait or whether a picture
 * was already shown. The remaining helpers decide on backoff, visibility and the age text.
 */
import { parseEngineTime } from "@core";
import { RUN_LIVE_REFRESH_MS } from "../live-ticker";
import type { CaptureAnswer, RunCaptureState, RunFrame } from "./capture-answer";

/** What the screen does with an answer. */
export interface CaptureStep {
  hide: boolean;
  /** Ends the live ticks. */
  stop: boolean;
  runFinished: boolean;
  message: string | null;
  tone: "muted" | "warning" | "error";
  frame: RunFrame | null;
  retryAfterMs: number | null;
  /** Counts towards the pause between tries. */
  failure: boolean;
  /** Captures again after `retryAfterMs`. */
  followUp: boolean;
}

/**
 * Every step starts from these values, so a table entry names only what differs.
 */
const NOTHING: CaptureStep = {
  ...{ hide: false, stop: false, runFinished: false, message: null, tone: "muted", frame: null },
  ...{ retryAfterMs: null, failure: false, followUp: false },
};

const NO_BROWSER = { message: "No browser activity yet" };
const failing = (message: string): Partial<CaptureStep> => ({ message, tone: "error", failure: true });
/**
 * Blocked states end the live ticks and do not count as failures, so they add no backoff.
 */
const blocked = (message: string, tone: CaptureStep["tone"] = "warning"): Partial<CaptureStep> => ({
  ...{ stop: true, message, tone },
});

/**
 * Keyed by every state, so adding one to the list without an entry here fails type checking.
 */
const STEPS: Record<RunCaptureState, Partial<CaptureStep>> = {
  ready: {},
  none: NO_BROWSER,
  no_browser_yet: NO_BROWSER,
  capture_in_progress: { message: "Capturing…", followUp: true },
  run_not_active: { hide: true, stop: true, runFinished: true },
  unsupported: blocked("Screen not available for this agent", "muted"),
  tool_unavailable: blocked("This agent's browser does not offer screenshots.", "muted"),
  install_revoked: blocked("This agent's app install was revoked, so its screen is not available."),
  capture_denied: blocked("Screenshots are blocked by this agent's guardrails"),
  capture_failed: failing("Could not capture the screen. Retrying."),
  capture_timeout: failing("The agent's browser did not answer in time. Retrying."),
  rate_limited: { tone: "warning" },
  storage_unavailable: failing("Screenshot storage is unavailable. Retrying."),
};

export function captureStep(answer: CaptureAnswer, hasShown: boolean): CaptureStep {
  if (answer === "hidden") return { ...NOTHING, hide: true, stop: true };
  // No server wait is known here, so the pause comes from the failure count alone.
  if ("error" in answer)
    return { ...NOTHING, message: "Could not reach the server. Retrying.", tone: "warning", failure: true };
  const { state, frame, retryAfterS } = answer;
  const step = { ...NOTHING, ...STEPS[state] };
  const wait = retryAfterS === null ? null : retryAfterS * 1000;
  if (state === "ready") return { ...step, frame };
  // Overrides the table: the panel hides only if no picture was ever shown. Otherwise it stays
  // with the message.
  if (state === "unsupported") return { ...step, hide: !hasShown };
  // The entry asks for a follow-up, which needs a wait to be scheduled; hence the 3 second
  // default.
  if (state === "capture_in_progress") return { ...step, retryAfterMs: wait ?? 3000 };
  // Text and pause use the same number: 45 gives "Retrying in 45s." and 45000 ms, and a missing
  // wait gives 60 for both.
  if (state === "rate_limited")
    return {
      ...step,
      message: `Too many screenshots. Retrying in ${retryAfterS ?? 60}s.`,
      retryAfterMs: wait ?? 60_000,
    };
  // A wait sent with a state that is not a failure, such as "none", is dropped here.
  return step.failure ? { ...step, retryAfterMs: wait } : step;
}

/**
 * Meant to be spread over a step whose image failed to load, turning a "ready" answer into a
 * counted failure.
 */
export const LOST_IMAGE: Partial<CaptureStep> = {
  ...{ message: "Could not load the screenshot. Retrying.", tone: "warning", failure: true },
};

/** How long polled captures wait after so many failures in a row. */
export const captureBackoffMs = (failures: number): number =>
  Math.min(RUN_LIVE_REFRESH_MS * 2 ** (failures - 1), 60_000);

export interface ScreenVisibility {
  isLive: boolean;
  isHidden: boolean;
  canControl: boolean | null;
  probe: "pending" | "hidden" | "shown";
}

/**
 * A known canControl decides alone once the run is live and nothing has hidden the panel. With
 * null, the panel waits until the probe says "shown".
 */
export function runScreenVisibility({ isLive, isHidden, canControl, probe }: ScreenVisibility): boolean {
  if (!isLive || isHidden || probe === "hidden" || canControl === false) return false;
  return canControl === true || probe === "shown";
}

export function capturedAgoText(createdAt: string, now: number): string {
  // An unreadable time falls back to now and reads "just now", as does a time in the future. 90
  // seconds gives "1m ago"; there are no hours, so two hours read "120m ago".
  const seconds = Math.floor((now - (parseEngineTime(createdAt) ?? now)) / 1000);
  if (seconds < 1) return "Captured just now";
  return seconds < 60 ? `Captured ${seconds}s ago` : `Captured ${Math.floor(seconds / 60)}m ago`;
}
