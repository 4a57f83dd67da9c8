/*
 * Asks the server to capture or return a run's latest browser frame and turns untyped replies into
 * a small union that callers can switch on. Requests and parsing never mix: the network helpers
 * catch failures and turn them into values, so callers need no try block. A frame's metadata and
 * its image bytes travel separately: the id from a parsed answer is what a later content request
 * needs.
 */
import { fetchWithTimeout, numberOf, recordOf, safePath, textOf } from "@core";
import { isRecord } from "@shared/is-record";

/** A picture of the agent's browser, as the engine keeps it. */
export interface RunFrame {
  id: string;
  createdAt: string;
  expiresAt: string;
  sizeBytes: number;
  mime: "image/png" | "image/jpeg";
}

export const RUN_CAPTURE_STATES = [
  "ready",
  "none",
  "no_browser_yet",
  "capture_in_progress",
  "run_not_active",
  "unsupported",
  "tool_unavailable",
  "install_revoked",
  "capture_denied",
  "capture_failed",
  "capture_timeout",
  "rate_limited",
  "storage_unavailable",
] as const;
export type RunCaptureState = (typeof RUN_CAPTURE_STATES)[number];

export type CaptureAnswer =
  | "hidden"
  /** 0 without an answer. */
  | { error: number }
  | { state: RunCaptureState; frame: RunFrame | null; retryAfterS: number | null; reason: string | null };

/**
 * An id outside this pattern discards the whole frame, so a "ready" answer that carries one
 * becomes an error.
 */
const FRAME_ID = /^frame_[A-Za-z0-9_-]{1,40}$/;

export function parseRunFrame(value: unknown): RunFrame | null {
  if (!isRecord(value)) return null;
  const { id, created_at: createdAt, expires_at: expiresAt, size_bytes: size, mime } = value;
  if (typeof id !== "string" || !FRAME_ID.test(id)) return null;
  if (typeof createdAt !== "string" || Number.isNaN(Date.parse(createdAt))) return null;
  // Only a bad id or creation time rejects a frame. The rest is repaired: a negative size becomes
  // 0, and a mime other than PNG is reported as JPEG.
  return {
    id,
    createdAt,
    expiresAt: textOf(expiresAt) ?? "",
    sizeBytes: Math.max(0, numberOf(size) ?? 0),
    mime: mime === "image/png" ? mime : "image/jpeg",
  };
}

export function parseCaptureAnswer(status: number, body: unknown): CaptureAnswer {
  // Decided before the body is looked at, so a 404 hides the screen even when its body is not
  // JSON.
  if (status === 404) return "hidden";
  const answer = recordOf(body);
  const state = RUN_CAPTURE_STATES.find((known) => known === answer["state"]);
  const frame = parseRunFrame(answer["frame"]);
  // An unknown state, or "ready" without a usable frame, counts as an error even with status 200,
  // so callers can rely on a frame whenever the state is "ready".
  if (!state || (state === "ready" && !frame)) return { error: status };
  // A missing wait becomes 0 and then null. Otherwise it is rounded up and capped: 0.2 gives 1,
  // 12.5 gives 13 and 1000 gives 300 seconds.
  const wait = numberOf(answer["retry_after_s"]) ?? 0;
  return {
    state,
    frame,
    retryAfterS: Number.isFinite(wait) && wait > 0 ? Math.min(300, Math.ceil(wait)) : null,
    reason: textOf(answer["reason"]) ?? null,
  };
}

const framesPath = (runId: string) => safePath`/api/user/runs/${runId}/frames`;

async function askForFrame(path: string, method: "GET" | "POST"): Promise<CaptureAnswer> {
  try {
    const response = await fetchWithTimeout(path, { method });
    return parseCaptureAnswer(response.status, await response.json().catch(() => null));
  } catch {
    return { error: 0 };
  }
}

export const requestCapture = (runId: string) => askForFrame(framesPath(runId), "POST");
export const fetchLatestFrame = (runId: string) => askForFrame(`${framesPath(runId)}/latest`, "GET");

export const RUN_FRAME_MAX_BYTES = 4 * 1024 * 1024;

const SIGNATURES = [
  ["image/jpeg", [0xff, 0xd8, 0xff]],
  ["image/png", [0x89, 0x50, 0x4e, 0x47]],
] as const;

/** Its bytes say what an image is, whatever the answer calls it. */
export async function fetchFrameContent(runId: string, frameId: string): Promise<Blob | "gone" | "failed"> {
  try {
    const path = `${framesPath(runId)}/${encodeURIComponent(frameId)}/content`;
    const response = await fetchWithTimeout(path, { maxBytes: RUN_FRAME_MAX_BYTES });
    if (response.status === 404) return "gone";
    if (!response.ok) return "failed";
    const bytes = new Uint8Array(await response.arrayBuffer());
    // Bytes shorter than a signature compare undefined with a number and fail to match, so an
    // empty body ends as "failed".
    const type = SIGNATURES.find(([, start]) => start.every((byte, at) => bytes[at] === byte))?.[0];
    return type ? new Blob([bytes], { type }) : "failed";
  } catch {
    return "failed";
  }
}
