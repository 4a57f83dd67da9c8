/*
 * Asks the engine what still keeps a mission from ending, and sends the request that ends it.
 * `checkMissionDone` reads the done-check and separates what blocks the mission from what the
 * completion form supplies. `completeMission` checks the form first, posts it under a request key
 * and turns the answer into an outcome with a note for the user. Both read unmet items through
 * `unmetIn`, so a check and a refused completion give the same shape. A request that fails comes
 * back as a value with a note, not as an exception.
 */
import { fetchWithTimeout, isMissionId } from "@core";
import { isRecord, type UnknownRecord } from "@shared/is-record";
import { cleanText, type MissionRead } from "../mission";
import { filledText, isWholeNumber, recordsIn, textUpTo } from "../mission/wire-fields";
import { MISSION_MESSAGES, type MissionNote, noteOf } from "./mission-messages";
import {
  failedWith,
  type MissionError,
  missionFailureNote,
  missionPath,
  postKeyed,
  readBody,
  refused,
} from "./post-mission-action";

/** What stands between a mission and its end. */
export interface UnmetItem {
  code: string;
  message: string;
  taskKey: string | null;
}

export const COMPLETION_LIMITS = { summary: 2000, evidence: 10, item: 500 } as const;

/** The form of the completion brings these itself. */
const BROUGHT_BY_THE_FORM = new Set([
  "VERIFICATION_NOT_SATISFIED",
  "VERIFICATION_EVIDENCE_MISSING",
  "OPERATOR_SUMMARY_MISSING",
]);

/**
 * An item without a usable code is dropped. A missing message is replaced by the code, but an
 * empty one is not, since `??` falls back only on null and undefined. An empty task key becomes
 * null.
 */
const unmetItems = (value: unknown): UnmetItem[] =>
  recordsIn(value, 50).flatMap((item) => {
    const code = filledText(item["code"])?.slice(0, 80);
    if (!code) return [];
    const message = cleanText(item["message"] ?? code, 300);
    return [{ code, message, taskKey: textUpTo(item["task_key"], 40) || null }];
  });

/**
 * A top-level `unmet` array wins, even an empty one; only without it does the list inside
 * `done_check` count.
 */
function unmetIn(body: UnknownRecord | null): UnmetItem[] {
  const check = isRecord(body?.["done_check"]) ? body["done_check"] : {};
  return unmetItems(Array.isArray(body?.["unmet"]) ? body["unmet"] : check["unmet"]);
}

export type DoneCheck =
  | { ok: true; unmet: UnmetItem[]; blocking: UnmetItem[]; completable: boolean | null }
  | { ok: false; note: MissionNote };

export async function checkMissionDone(missionId: string): Promise<DoneCheck> {
  if (!isMissionId(missionId)) return { ok: false, note: noteOf("error", MISSION_MESSAGES.gone) };
  let response: Response;
  try {
    response = await fetchWithTimeout(`${missionPath(missionId)}/done-check`);
  } catch {
    return { ok: false, note: noteOf("error", MISSION_MESSAGES.unreachable) };
  }
  const body = await readBody(response);
  if (!response.ok) {
    // `missionFailureNote` needs just these three fields. It has no text for a status such as 400,
    // and then the sentence below is used.
    const failure = { network: false, status: response.status, code: filledText(body?.["code"]) };
    const note = missionFailureNote(failure) ?? noteOf("error", "Could not check what is left. Try again.");
    return { ok: false, note };
  }
  const unmet = unmetIn(body);
  // The engine's own `blocking` list is taken whenever it is an array, even an empty one.
  // Otherwise it is derived: of OPERATOR_SUMMARY_MISSING and some other code, only the other one
  // blocks.
  const blocking = Array.isArray(body?.["blocking"])
    ? unmetItems(body["blocking"])
    : unmet.filter(({ code }) => !BROUGHT_BY_THE_FORM.has(code));
  const completable = body?.["completable"];
  // Null means that the engine gave no boolean, which is different from a clear false.
  return { ok: true, unmet, blocking, completable: typeof completable === "boolean" ? completable : null };
}

export type CompleteOutcome =
  | { kind: "done" | "stale"; note: MissionNote; read: MissionRead | null }
  | { kind: "unmet"; unmet: UnmetItem[]; note: MissionNote; read: MissionRead | null }
  | MissionError;

export interface Completion {
  expectedRevision: number | null;
  summary: string;
  evidence: readonly string[];
}

const REFUSALS = new Map([
  ["invalid_evidence", "One of the evidence items was not accepted. Keep each under 500 characters."],
  ["invalid_summary", "The summary was not accepted. Use 1 to 2000 characters."],
  ["expected_revision_required", MISSION_MESSAGES.notSynced],
]);

/**
 * Expects trimmed texts and reports only the first problem. The limits are inclusive: a summary of
 * 2000 characters passes, one of 2001 does not.
 */
function formError(summary: string, evidence: readonly string[]): string | null {
  if (!summary) return "Write a short summary of the outcome.";
  if (summary.length > COMPLETION_LIMITS.summary)
    return `Keep the summary under ${COMPLETION_LIMITS.summary} characters.`;
  if (evidence.length > COMPLETION_LIMITS.evidence) return `Use at most ${COMPLETION_LIMITS.evidence} evidence items.`;
  return evidence.some(({ length }) => length > COMPLETION_LIMITS.item)
    ? `Keep each evidence item under ${COMPLETION_LIMITS.item} characters.`
    : null;
}

export async function completeMission(
  missionId: string,
  { expectedRevision, ...form }: Completion,
): Promise<CompleteOutcome> {
  if (!isMissionId(missionId)) return refused(MISSION_MESSAGES.gone);
  if (!isWholeNumber(expectedRevision)) return refused(MISSION_MESSAGES.notSynced);
  const summary = form.summary.trim();
  // Blank items go before the count is checked, so ten filled fields and three blank ones still
  // pass the limit of 10.
  const evidence = form.evidence.map((item) => item.trim()).filter(Boolean);
  const error = formError(summary, evidence);
  if (error) return refused(error);
  // Without evidence the length is 0, and spreading 0 adds nothing, so the field is left out
  // instead of being sent as an empty list.
  const body = { expected_revision: expectedRevision, summary, ...(evidence.length && { evidence }) };
  // The operation contains the whole body. The same form sent again after a network error or a 5xx
  // therefore finds the key that `postKeyed` kept, while an edited summary or another revision
  // counts as a new request.
  const { result } = await postKeyed(`${missionPath(missionId)}/complete`, {
    operation: `mission.complete|${missionId.toLowerCase()}|${JSON.stringify(body)}`,
    body,
    keyField: "client_event_id",
  });
  const { read } = result;
  if (result.ok) return { kind: "done", note: noteOf("ok", "Mission completed."), read };
  const { status, code, message } = result;
  if (status === 409 && code === "done_check_failed") {
    const note = noteOf("warn", "The mission is not ready to complete yet.");
    return { kind: "unmet", unmet: unmetIn(result.body), note, read };
  }
  if (status === 409 && code === "stale_revision")
    return { kind: "stale", note: noteOf("warn", MISSION_MESSAGES.stale), read };
  if (status === 409 && (code === "invalid_transition" || code === "mission_terminal"))
    return refused("The mission can't be completed from its current state.", read, "info");
  // A known code gets its own text, any other the engine's message, and the fixed sentence comes
  // last.
  if (status === 400) return refused(REFUSALS.get(code ?? "") ?? message ?? "This summary was not accepted.", read);
  return failedWith(result, "Could not complete the mission. Try again.");
}
