/*
 * Sends a person's decisions about missions and proposed plans to the server and turns each answer
 * into one `CreateOutcome` that a card or form can show. Ids and input are checked first, so a bad
 * one ends in an outcome without a request. Answers then go through one of two interpreters, for
 * missions or for plans, which test the specific codes before the general statuses and share the
 * handling of expired and already decided proposals. A refused rejection takes the same path,
 * since its answer may tell that the proposal was decided earlier. A window event at the end lets
 * other parts hear that a conversation got a mission.
 */
import { isMissionId, safePath } from "@core";
import { isRecord } from "@shared/is-record";
import type { MissionRead } from "../mission";
import { filledText } from "../mission/wire-fields";
import { MISSION_MESSAGES, type MissionNote, noteOf } from "../requests/mission-messages";
import {
  failedWith,
  type MissionPostResult,
  missionPath,
  postKeyed,
  postMissionAction,
} from "../requests/post-mission-action";
import { isProposalId } from "./parse-proposals";
import { type NewMission, validateNewMission } from "./validate-new-mission";

/**
 * `proposal-decisions.ts` stores these words and drops a stored decision whose state it does not
 * list, so a new word has to be added to its `STATES` too.
 */
export type ProposalEnd = "expired" | "dismissed" | "decided" | "unavailable";

/** What came of a wish for a new mission, or for tasks. */
export type CreateOutcome =
  | { kind: "created"; missionId: string; replay: boolean; read: MissionRead | null; note: MissionNote }
  /** Nobody knows whether it was made. */
  | { kind: "unknown"; note: MissionNote }
  /** Nothing is left to decide. */
  | { kind: "final"; state: ProposalEnd; note: MissionNote }
  | { kind: "error"; retry: boolean; note: MissionNote };

/** What is being made, in words. */
interface Wording {
  unknown: string;
  underWay: string;
  expired: string;
  dismissed: string;
  alreadyCreated: string;
  alreadyDecided: string;
  check: string;
  notAccepted: string;
  failed: string;
}

const MISSION_WORDING: Wording = {
  unknown: MISSION_MESSAGES.delegationUnknown,
  underWay: "This mission is still being created. Check Missions in a moment.",
  expired: "Expired. Ask the agent to propose it again.",
  dismissed: "Dismissed. Nothing was created.",
  alreadyCreated: "This mission was already created. Check Missions.",
  alreadyDecided: "This proposal was already decided.",
  check: "Check the mission: ",
  notAccepted: "Check the goal and try again.",
  failed: "Could not create the mission. Try again.",
};

const PLAN_WORDING: Wording = {
  unknown: MISSION_MESSAGES.planUnknown,
  underWay: "The tasks are still being created. Check the mission in a moment.",
  expired: "Expired. Ask the agent to propose the plan again.",
  dismissed: "Dismissed. No tasks were created.",
  alreadyCreated: "These tasks were already added. Check the mission.",
  alreadyDecided: "This plan was already decided.",
  check: "Check the plan: ",
  notAccepted: "This plan was not accepted.",
  failed: "Could not add the tasks. Try again.",
};

export const PROPOSAL_UNAVAILABLE = "This proposal is no longer available.";
const PLAN_UNAVAILABLE = "This plan is no longer available.";

/**
 * An outcome that closes the proposal; the "info" tone is used because nothing failed that the
 * person could mend.
 */
const ended = (state: ProposalEnd, text: string): CreateOutcome => ({
  kind: "final",
  state,
  note: noteOf("info", text),
});
/**
 * Without further arguments this is an error that offers no retry; callers pass `retry` where the
 * same request may still succeed.
 */
const refusedWith = (text: string, tone: MissionNote["tone"] = "error", retry = false): CreateOutcome => ({
  kind: "error",
  retry,
  note: noteOf(tone, text),
});

type Failure = Extract<MissionPostResult, { ok: false }>;

/** What the answers say that both kinds of proposal share. */
function decidedBefore({ status, code, body }: Failure, wording: Wording): CreateOutcome | null {
  // Status 410 is enough by itself and wins over the code: a 410 with "proposal_decided" is
  // reported as expired.
  if (status === 410 || code === "proposal_expired") return ended("expired", wording.expired);
  // Null means the answer says nothing about an earlier decision, and the caller goes on with its
  // own checks.
  if (code !== "proposal_decided") return null;
  // Tells a proposal that was turned down from one that was carried out. A status that is absent
  // or unfamiliar still counts as decided, only with the vaguer text.
  switch (body?.["proposal_status"]) {
    case "rejected":
      return ended("dismissed", wording.dismissed);
    case "created":
      return ended("decided", wording.alreadyCreated);
    default:
      return ended("decided", wording.alreadyDecided);
  }
}

/**
 * The last resort of both interpreters. A 400 is about the input, so the server's own message is
 * quoted after the wording's prefix if there is one, and no retry is offered. For other failures
 * `failedWith` settles the note and whether to retry.
 */
function remaining(failure: Failure, wording: Wording): CreateOutcome {
  if (failure.status === 400)
    return refusedWith(failure.message ? wording.check + failure.message : wording.notAccepted);
  const { retry, note } = failedWith(failure, wording.failed);
  return { kind: "error", retry, note };
}

/**
 * The order of the checks matters: codes that name the cause come before the plain 404 and the
 * general rest, which would hide it behind a vaguer text.
 */
export function interpretMissionCreate(result: MissionPostResult, source: "direct" | "proposal"): CreateOutcome {
  const wording = MISSION_WORDING;
  const unknown: CreateOutcome = { kind: "unknown", note: noteOf("warn", wording.unknown) };
  if (result.ok) {
    const delegation = isRecord(result.body["delegation"]) ? result.body["delegation"] : {};
    const id = delegation["cwl_mission_id"];
    // A success without a usable mission id is not called a failure: something may have been made,
    // and "unknown" avoids inviting a second one.
    if (!isMissionId(id)) return unknown;
    // A replay is an answer about a mission made by an earlier request. Status 200 counts as one,
    // and so does any other success status with `replay` set to true.
    const replay = result.status === 200 || delegation["replay"] === true;
    const note = noteOf("ok", replay ? "This mission was already created." : "Mission created.");
    return { kind: "created", missionId: id.toLowerCase(), replay, read: result.read, note };
  }
  // Must stay apart from the errors, since nobody can tell here whether the mission exists.
  if (result.code === "delegation_unknown") return unknown;
  // Offers a retry in a neutral tone: an earlier request is still at work, and asking again later
  // can show how it ended.
  if (result.code === "in_progress") return refusedWith(wording.underWay, "info", true);
  const before = decidedBefore(result, wording);
  if (before) return before;
  if (result.code === "idempotency_key_reused")
    return refusedWith("That request was already used for a different mission. Try again.");
  if (result.code === "conversation_not_found")
    return refusedWith("That conversation is not available. Open Bot Chat and try again.");
  // Final in both cases, but only a proposal can have gone away; a direct request gets a text
  // about missions in general.
  if (result.status === 404)
    return ended("unavailable", source === "proposal" ? PROPOSAL_UNAVAILABLE : "Missions are not available right now.");
  return remaining(result, wording);
}

/**
 * `missionId` is the mission the plan was sent for. It stands in when the answer names none, so
 * unlike a mission's creation a success here cannot turn into "unknown".
 */
export function interpretPlanConfirm(result: MissionPostResult, missionId: string): CreateOutcome {
  const wording = PLAN_WORDING;
  if (result.ok) {
    const { body, status, read } = result;
    const plan = isRecord(body["plan"]) ? body["plan"] : {};
    const id = plan["cwl_mission_id"];
    // One sign is enough: status 201 with `duplicate: true` in the body is a replay, just as a
    // bare 200 is. Only the value true counts, not a text such as "true".
    const replay = status === 200 || [plan["replay"], body["replay"], body["duplicate"]].includes(true);
    // Tasks were added but the mission did not start: still "created", with a warning that takes
    // precedence over the replay text.
    const note = filledText(plan["start_error"])
      ? noteOf("warn", MISSION_MESSAGES.notStarted)
      : noteOf("ok", replay ? "These tasks were already added." : "Tasks added.");
    return { kind: "created", missionId: isMissionId(id) ? id.toLowerCase() : missionId, replay, read, note };
  }
  if (result.code === "plan_unknown") return { kind: "unknown", note: noteOf("warn", wording.unknown) };
  if (result.code === "task_deduped") {
    const text = "Crewline returned an existing task for one of these tasks. Open the mission to check its tasks.";
    return refusedWith(text, "info");
  }
  // Tested before the earlier decisions, so a plan that failed halfway keeps its retry even if the
  // answer also carries a code or status that would close it.
  if (result.body?.["plan_state"] === "failed") {
    const text = "Some tasks could not be created. Try again: tasks already created are not duplicated.";
    return refusedWith(text, "error", true);
  }
  const before = decidedBefore(result, wording);
  if (before) return before;
  if (result.code === "in_progress") return refusedWith(wording.underWay, "info", true);
  // No retry can help once the mission has finished, so this closes the proposal instead of giving
  // an error.
  if (result.code === "mission_terminal")
    return ended("unavailable", "This mission has finished, so tasks can no longer be added.");
  if (result.status === 404) return ended("unavailable", PLAN_UNAVAILABLE);
  return remaining(result, wording);
}

/** Begins a mission at a person's own wish. A retry of the same one cannot begin it twice. */
export async function createMission(mission: NewMission): Promise<CreateOutcome> {
  // What breaks a limit is told at once and nothing is sent.
  const checked = validateNewMission(mission);
  if (!checked.ok) return refusedWith(checked.error);
  // The operation's text holds the whole checked payload: an unchanged retry names the same
  // operation, while an edited goal names a new one.
  const { result } = await postKeyed("/api/user/missions", {
    operation: `mission.create|${JSON.stringify(checked.payload)}`,
    body: checked.payload,
    keyField: "client_request_id",
  });
  return interpretMissionCreate(result, "direct");
}

/**
 * Sends only the proposal's id, to the same address as a direct creation; the goal and tasks shown
 * on the card are not sent along.
 */
export async function acceptDelegationProposal(proposalId: string): Promise<CreateOutcome> {
  if (!isProposalId(proposalId)) return ended("unavailable", PROPOSAL_UNAVAILABLE);
  return interpretMissionCreate(await postMissionAction("/api/user/missions", { proposal_id: proposalId }), "proposal");
}

export async function rejectMissionProposal(proposalId: string): Promise<CreateOutcome> {
  if (!isProposalId(proposalId)) return ended("unavailable", PROPOSAL_UNAVAILABLE);
  const result = await postMissionAction(safePath`/api/user/mission-proposals/${proposalId}/reject`, {});
  // A refusal is read like that of a confirmation: "proposal_decided" with status "created" tells
  // the person that the mission already exists.
  return result.ok ? ended("dismissed", MISSION_WORDING.dismissed) : interpretMissionCreate(result, "proposal");
}

/**
 * Null means that an id was malformed and nothing was sent, which both callers report as an
 * unavailable plan.
 */
async function decidePlan(missionId: string, proposalId: string, decision: "confirm" | "reject") {
  if (!isMissionId(missionId) || !isProposalId(proposalId)) return null;
  const path = `${missionPath(missionId)}/plan-proposals/${encodeURIComponent(proposalId)}/${decision}`;
  return postMissionAction(path, {});
}

export async function confirmMissionPlanProposal(missionId: string, proposalId: string): Promise<CreateOutcome> {
  const result = await decidePlan(missionId, proposalId, "confirm");
  // Lower case, as with an id taken from the answer, so that ids can be compared as plain text.
  return result ? interpretPlanConfirm(result, missionId.toLowerCase()) : ended("unavailable", PLAN_UNAVAILABLE);
}

export async function rejectMissionPlanProposal(missionId: string, proposalId: string): Promise<CreateOutcome> {
  const result = await decidePlan(missionId, proposalId, "reject");
  if (!result) return ended("unavailable", PLAN_UNAVAILABLE);
  return result.ok ? ended("dismissed", PLAN_WORDING.dismissed) : interpretPlanConfirm(result, missionId.toLowerCase());
}

/**
 * Shared by the sender and the listeners below. The event carries no data, so a listener has to
 * look up for itself what changed, and it reaches only this window.
 */
const LINKED_EVENT = "qor:mission-linked";

/** A conversation has a new mission. */
export const announceMissionLinked = (): boolean => window.dispatchEvent(new CustomEvent(LINKED_EVENT));

/**
 * Gives back the function that stops listening; call it on unmount, or the listener stays
 * registered.
 */
export function onMissionLinked(listener: () => void): () => void {
  window.addEventListener(LINKED_EVENT, listener);
  return () => window.removeEventListener(LINKED_EVENT, listener);
}
