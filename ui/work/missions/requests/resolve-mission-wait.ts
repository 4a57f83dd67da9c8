/*
 * Sends a person's answer to something a mission waits for and turns the engine's reply into an
 * outcome that a card can show. `resolveMissionWait` checks both ids, posts what `bodyOf` builds
 * and hands every failure to `refusalOf`. It uses no key from the request key store; the card id
 * in the body marks a repeat instead.
 */
import { cutText, isMissionId } from "@core";
import { isRecord } from "@shared/is-record";
import { formatMissionTime, type MissionRead } from "../mission";
import { textsIn } from "../mission/wire-fields";
import { MISSION_MESSAGES, type MissionNote, noteOf } from "./mission-messages";
import { failedWith, type MissionFailure, missionPath, postMissionAction } from "./post-mission-action";

/**
 * An approval with or without an option, an option alone, or a typed answer. The `approve?:
 * undefined` lets both fields be read together once an answer has been ruled out.
 */
export type WaitDecision =
  { approve: boolean; optionId?: string } | { optionId: string; approve?: undefined } | { answer: string };

export interface WaitAnswer {
  missionId: string;
  /** The approval's id, or the question's. */
  waitId: string;
  actionRef: string | null;
  /** The same for every try of one card, so that the engine knows a repeat. */
  cardId: string;
  decision: WaitDecision;
}

export interface WaitOutcome {
  kind: "done" | "not_recorded" | "changed" | "already" | "unavailable" | "forbidden" | "pick" | "gone" | "error";
  note: MissionNote;
  read: MissionRead | null;
  /** Of a "pick": which options the engine takes. */
  optionIds?: string[];
}

export const MAX_ANSWER = 4000;

function bodyOf({ actionRef, cardId, decision }: WaitAnswer) {
  const sent = { action_ref: actionRef, card_id: cardId };
  if ("answer" in decision) return { ...sent, answer: cutText(decision.answer.trim(), MAX_ANSWER) };
  const { approve, optionId } = decision;
  // `approve` is compared with undefined because false is a real decision: a plain truth test
  // would drop it, and a rejection would reach the engine without its verdict. An empty option id
  // is left out.
  return { ...sent, ...(approve !== undefined && { approve }), ...(optionId && { option_id: optionId }) };
}

/**
 * An option alone has no `approve`; without the check for undefined it would be reported as
 * "Rejected."
 */
const recordedText = (decision: WaitDecision): string => {
  if ("answer" in decision || decision.approve === undefined) return "Answer sent.";
  return decision.approve ? "Approved." : "Rejected.";
};

const outcome = (
  kind: WaitOutcome["kind"],
  tone: MissionNote["tone"],
  text: string,
  read: MissionRead | null = null,
): WaitOutcome => ({ kind, note: noteOf(tone, text), read });

function refusalOf(failure: MissionFailure): WaitOutcome {
  const { status, code, body, message, read } = failure;
  // A 409 with a code not listed here leaves the switch, matches none of the later rows and ends
  // at the general text on the last line.
  if (status === 409)
    switch (code) {
      case "stale_wait":
      case "action_ref_mismatch":
        return outcome("changed", "warn", MISSION_MESSAGES.changed, read);
      case "already_resolved": {
        const winner = body?.["winning_resolution"];
        const time = formatMissionTime(isRecord(winner) ? winner["at"] : null);
        // When there is no time to show, the empty text drops the brackets as well.
        return outcome("already", "info", `This request was already answered${time && ` (${time})`}.`, read);
      }
      case "action_ref_unavailable":
        return outcome("unavailable", "info", "This approval can't be answered from QOR. Open the task to answer it.");
    }
  // `no_user` is let through to the shared note, which tells the user that the account needs an
  // identity.
  if (status === 403 && code !== "no_user") return outcome("forbidden", "error", MISSION_MESSAGES.forbidden);
  if (status === 400 && code === "option_required") {
    const optionIds = textsIn(body?.["options"], 20);
    return { ...outcome("pick", "info", "Pick one of the options."), optionIds };
  }
  if (status === 400 && code === "answer_required")
    return outcome("error", "error", "Type an answer or pick an option.");
  if (status === 400) return outcome("error", "error", message ?? "This answer was not accepted.");
  // Has to come before the fallback, where a 503 with this code would be reported as Crewline
  // being unreachable.
  if (status === 503 && code === "resolve_unavailable") {
    const text = "Answering from QOR is not turned on in Crewline yet. Open the task to answer it.";
    return outcome("unavailable", "info", text);
  }
  if (status === 404 || status === 410) return outcome("gone", "error", MISSION_MESSAGES.gone);
  // Only the note of the shared failure is kept; its retry flag has no place in a `WaitOutcome`.
  return { kind: "error", note: failedWith(failure, "Could not send. Try again.").note, read: null };
}

/** Answers what a mission waits for. Only what the engine has recorded counts as answered. */
export async function resolveMissionWait(answer: WaitAnswer): Promise<WaitOutcome> {
  const { missionId, waitId, decision } = answer;
  if (!isMissionId(missionId) || !isMissionId(waitId)) return outcome("changed", "warn", MISSION_MESSAGES.changed);
  const path = `${missionPath(missionId)}/waits/${encodeURIComponent(waitId.toLowerCase())}/resolve`;
  const result = await postMissionAction(path, bodyOf(answer));
  if (!result.ok) return refusalOf(result);
  // 202 also counts as `ok`, so this check must stand before the "done" below, or an answer that
  // was merely observed would be shown as given.
  if (result.status === 202) return outcome("not_recorded", "warn", MISSION_MESSAGES.notRecorded, result.read);
  const repeat = result.body["duplicate"] === true ? " It was already recorded." : "";
  return outcome("done", "ok", recordedText(decision) + repeat, result.read);
}
