/*
 * Reads one mission over HTTP and turns the outcome into a value, so that the poller and the lists
 * can branch on a result instead of catching errors. A good answer is parsed and matched to the id
 * asked for. A refused one becomes a failure kind with two hints: whether reading again makes
 * sense, and how long the engine wants to be left alone. The kind also picks the text for the
 * user.
 */
import { fetchWithTimeout, isMissionId } from "@core";
import { type MissionRead, parseMissionReadResponse } from "../mission";
import { missionPath, readBody } from "../requests/post-mission-action";

export type MissionFailureKind = "not_found" | "gone" | "unreachable" | "error";

export type MissionReadResult =
  | { ok: true; data: MissionRead }
  | {
      ok: false;
      failure: MissionFailureKind;
      /** How long the engine asks to wait. */
      retryAfterMs: number | null;
      /** Reading again may succeed. */
      retryable: boolean;
    };

const FAILURE_TEXTS: Record<MissionFailureKind, string> = {
  not_found: "This mission is not available. It may not be linked to you, or Missions is turned off.",
  gone: "This mission no longer exists in Crewline.",
  unreachable: "Crewline is unreachable. Retrying.",
  error: "This mission could not be read.",
};

export const missionReadFailureText = (failure: MissionFailureKind): string => FAILURE_TEXTS[failure];

const failed = (
  failure: MissionFailureKind,
  retryable: boolean,
  retryAfterMs: number | null = null,
): MissionReadResult => ({ ok: false, failure, retryAfterMs, retryable });

/**
 * Takes one to four digits as seconds: "7" gives 7000, and the most is 9,999,000. A missing
 * header, a date or a longer number gives null, and the poller then relies on its own wait alone.
 */
function retryAfter(response: Response): number | null {
  const seconds = response.headers.get("Retry-After")?.trim() ?? "";
  return /^\d{1,4}$/.test(seconds) ? Number(seconds) * 1000 : null;
}

async function refusalOf(response: Response): Promise<MissionReadResult> {
  const { status } = response;
  if (status === 404) return failed("not_found", false);
  if (status === 410) return failed("gone", false);
  const body = await readBody(response);
  // A 500 or 504 counts as unreachable and is retried. A 503 with the code not_configured is a
  // plain error without retry, a 502 is retried only if its body says so, and a 429 is an error
  // that is retried.
  const isUnreachable = status >= 500 && status !== 502 && !(status === 503 && body?.["code"] === "not_configured");
  const isRetryable = isUnreachable || status === 429 || (status === 502 && body?.["retryable"] === true);
  return failed(isUnreachable ? "unreachable" : "error", isRetryable, retryAfter(response));
}

export async function readMission(missionId: string): Promise<MissionReadResult> {
  if (!isMissionId(missionId)) return failed("not_found", false);
  try {
    const response = await fetchWithTimeout(missionPath(missionId));
    // Awaited inside the try, so that a rejection while the refusal is read also ends as
    // unreachable.
    if (!response.ok) return await refusalOf(response);
    const data = parseMissionReadResponse(await readBody(response));
    // An answer that does not parse, or that carries another mission's id, is an error worth
    // another read. The id asked for is put in lower case first, so capitals do not cause a
    // mismatch.
    return data?.mission.id === missionId.toLowerCase() ? { ok: true, data } : failed("error", true);
  } catch {
    return failed("unreachable", true);
  }
}
