import { createRequestKeyStore, fetchWithTimeout, safePath } from "@core";
import { isRecord, type UnknownRecord } from "@shared/is-record";
import { cleanText, type MissionRead, parseMissionReadResponse } from "../mission";
import { filledText } from "../mission/wire-fields";
import { MISSION_MESSAGES, type MissionNote, noteOf } from "./mission-messages";

export interface MissionSuccess {
  ok: true;
  status: number;
  body: UnknownRecord;
  read: MissionRead | null;
}

export interface MissionFailure {
  ok: false;
  /** 0 without an answer. */
  status: number;
  code: string | null;
  message: string | null;
  body: UnknownRecord | null;
  read: MissionRead | null;
  network: boolean;
}

export type MissionPostResult = MissionSuccess | MissionFailure;

/** What did not work, with the mission as it stands now where the engine told it. */
export interface MissionError {
  kind: "error";
  /** The same request may succeed later. */
  retry: boolean;
  note: MissionNote;
  read: MissionRead | null;
}

const KEPT_MINUTES = 30;

/** By these keys the engine knows a repeated request: what it applied once it does not apply again. */
export const missionRequestKeys = createRequestKeyStore({ ttlMs: KEPT_MINUTES * 60_000, max: 100 });

export const missionPath = (missionId: string): string => safePath`/api/user/missions/${missionId.toLowerCase()}`;

export const readBody = async (response: Response): Promise<UnknownRecord | null> => {
  const body: unknown = await response.json().catch(() => null);
  return isRecord(body) ? body : null;
};

export async function postMissionAction(path: string, json: object): Promise<MissionPostResult> {
  let response: Response;
  try {
    response = await fetchWithTimeout(path, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(json),
    });
  } catch {
    return { ok: false, status: 0, code: null, message: null, body: null, read: null, network: true };
  }
  const { ok, status } = response;
  const body = await readBody(response);
  const read = parseMissionReadResponse(body);
  if (ok) return { ok, status, body: body ?? {}, read };
  const message = cleanText(body?.["error"], 300) || null;
  return { ok, status, code: filledText(body?.["code"]), message, body, read, network: false };
}

/** What any mission request says of such a failure; null where the request has words of its own. */
export function missionFailureNote({
  network,
  status,
  code,
}: Pick<MissionFailure, "network" | "status" | "code">): MissionNote | null {
  const text = () => {
    if (network) return MISSION_MESSAGES.unreachable;
    if (status === 404 || status === 410) return MISSION_MESSAGES.gone;
    if (status === 403 && code === "no_user") return MISSION_MESSAGES.noUser;
    if (status === 503 && code === "not_configured") return MISSION_MESSAGES.notConfigured;
    if (status === 503 && code === "audit_unavailable") return MISSION_MESSAGES.audit;
    if (status === 502) return MISSION_MESSAGES.upstream;
    return status >= 500 ? MISSION_MESSAGES.unreachable : null;
  };
  const known = text();
  return known && noteOf("error", known);
}

/** Nobody knows yet whether it was applied, so a repeat has to carry the same key. */
export const isRetryableMissionFailure = (result: MissionPostResult): boolean =>
  !result.ok && (result.network || result.status >= 500 || result.code === "in_progress");

export const refused = (text: string, read: MissionRead | null = null, tone: MissionNote["tone"] = "error") => ({
  kind: "error" as const,
  retry: false,
  note: noteOf(tone, text),
  read,
});

/** A failure that the request has no row for. */
export const failedWith = (failure: MissionFailure, otherwise: string): MissionError => ({
  kind: "error",
  retry: isRetryableMissionFailure(failure),
  note: missionFailureNote(failure) ?? noteOf("error", otherwise),
  read: failure.read,
});

/** Sends a request that must not be applied twice. `keeps` says of further answers that the next try is the same one. */
export async function postKeyed(
  path: string,
  { operation, body, keyField }: { operation: string; body: object; keyField: "client_event_id" | "client_request_id" },
  keeps: (failure: MissionFailure) => boolean = () => false,
): Promise<{ result: MissionPostResult; key: string }> {
  const key = missionRequestKeys.acquire(operation);
  const result = await postMissionAction(path, { ...body, [keyField]: key });
  if (result.ok || !(isRetryableMissionFailure(result) || keeps(result))) missionRequestKeys.release(operation);
  return { result, key };
}
