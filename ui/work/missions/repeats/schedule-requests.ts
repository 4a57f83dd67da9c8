/*
 * Sends the requests about repeating missions and turns the engine's answers into outcomes that
 * the interface can show. Requests go through `ask`, which folds a failed connection, an error
 * status and a success into one answer type. Separate readers then translate that answer for
 * listing, creating, changing and choosing a runner. Input is checked before anything is sent.
 * Creation also keeps a request key for as long as its result is uncertain, so that trying again
 * does not set up a second repeat.
 */
import { createRequestKeyStore, fetchWithTimeout, safePath } from "@core";
import type { UnknownRecord } from "@shared/is-record";
import { isCapability } from "../mission/mission-task";
import { filledText, textUpTo } from "../mission/wire-fields";
import { PROPOSAL_UNAVAILABLE } from "../proposals/create-mission";
import { isProposalId } from "../proposals/parse-proposals";
import { type NewMission, validateNewMission } from "../proposals/validate-new-mission";
import { type MissionNote, noteOf } from "../requests/mission-messages";
import { readBody } from "../requests/post-mission-action";
import {
  isScheduleId,
  type MissionSchedule,
  parseMissionSchedule,
  parseScheduleRunners,
  type ScheduleRunnerList,
} from "./mission-schedule";
import { scheduleStateNote } from "./schedule-texts";

/** How many may be on for one person; the engine sees to it. */
const MISSION_SCHEDULE_CAP = 10;
const PATH = "/api/user/mission-schedules";
const UNREACHABLE = "Could not reach QOR. Try again.";
const PICK_RUNNER = "Pick who runs it from the list.";

export const MISSION_REPEAT_CHOICES = [
  { value: "none", label: "Do not repeat" },
  { value: "daily", label: "Every day" },
  { value: "weekdays", label: "Every weekday (Mon-Fri)" },
  { value: "weekly", label: "Every week" },
] as const;
export type RepeatChoice = (typeof MISSION_REPEAT_CHOICES)[number]["value"];

export interface MissionRepeat {
  kind: Exclude<RepeatChoice, "none">;
  /** "9:05" or "09:05". */
  time: string;
  weekday: number;
  timezone: string;
  /** Empty for automatic. */
  taskCapability?: string | null;
}

/**
 * The missing `status` is what tells an unreachable engine from one that refused. `isUnsettled`
 * and `unreachableOr` both rest on it.
 */
interface ScheduleFailure {
  ok: false;
  /** Absent without an answer. */
  status?: number;
  code: string | null;
  message: string | null;
}
type ScheduleAnswer = { ok: true; body: UnknownRecord } | ScheduleFailure;

/**
 * Turns a rejected fetch into a failure value, so callers need no try of their own for it. With no
 * `json`, neither body nor content type is sent.
 */
async function ask(path = "", method = "GET", json?: object): Promise<ScheduleAnswer> {
  let response: Response;
  try {
    response = await fetchWithTimeout(PATH + path, {
      method,
      ...(json && { headers: { "Content-Type": "application/json" }, body: JSON.stringify(json) }),
    });
  } catch {
    return { ok: false, code: null, message: null };
  }
  // Read before the status is looked at, because refusals carry their code and message in the body
  // too. A success without a readable body counts as an empty record.
  const body = await readBody(response);
  if (response.ok) return { ok: true, body: body ?? {} };
  const message = textUpTo(body?.["error"], 300) || null;
  return { ok: false, status: response.status, code: filledText(body?.["code"]), message };
}

type Failed = { kind: "error"; note: MissionNote };

const failed = (text: string, tone: MissionNote["tone"] = "error"): Failed => ({
  kind: "error",
  note: noteOf(tone, text),
});
/**
 * Without a status no answer came, so the text about the connection replaces the one the caller
 * offers.
 */
const unreachableOr = ({ status }: ScheduleFailure, text: string) => failed(status === undefined ? UNREACHABLE : text);

export async function listMissionSchedules(): Promise<
  { kind: "ok"; schedules: MissionSchedule[] } | { kind: "unavailable" } | Failed
> {
  const answer = await ask();
  if (answer.ok) {
    const listed = answer.body["schedules"];
    // An entry the parser refuses is dropped and the others stay. A body without an array gives an
    // empty list, not an error.
    const schedules = Array.isArray(listed) ? listed.flatMap((one) => parseMissionSchedule(one) ?? []) : [];
    return { kind: "ok", schedules };
  }
  // A 404 on the list itself means that missions cannot repeat here, which hides the panel instead
  // of showing an error.
  if (answer.status === 404) return { kind: "unavailable" };
  return unreachableOr(answer, "Could not load repeating missions. Try again.");
}

export function validateMissionRepeat(
  repeat: MissionRepeat,
): { ok: true; body: object } | { ok: false; error: string } {
  // " 9:05 " is trimmed and gives hours "9" and minutes "05", later padded to "09:05". Without a
  // match both stay empty, and the empty minutes lead to the refusal on the next line.
  const [, hours = "", minutes = ""] = /^(\d{1,2}):(\d{2})$/.exec(repeat.time.trim()) ?? [];
  if (!minutes || Number(hours) > 23 || Number(minutes) > 59) return { ok: false, error: "Pick a time of day." };
  if (!repeat.timezone) return { ok: false, error: "Could not read this device's timezone." };
  const { kind, weekday, timezone } = repeat;
  // The weekday matters for a weekly repeat alone, so other kinds pass with whatever it holds. It
  // counts from 0 for Sunday to 6 for Saturday, as in `WEEKDAYS`.
  if (kind === "weekly" && !(Number.isInteger(weekday) && weekday >= 0 && weekday <= 6))
    return { ok: false, error: "Pick a day of the week." };
  // All three choices travel as the kind "daily" and differ in their days: Monday to Friday is 1
  // to 5, weekly on Wednesday is [3], and every day leaves the field out.
  const weekdays = { daily: undefined, weekdays: [1, 2, 3, 4, 5], weekly: [weekday] }[kind];
  const schedule_value = `${hours.padStart(2, "0")}:${minutes}`;
  return { ok: true, body: { schedule_kind: "daily", schedule_value, timezone, ...(weekdays && { weekdays }) } };
}

/**
 * "final" means that asking again is pointless, while "error" leaves the form in use. `retry` is
 * true where the same request may be sent again because its result is not known.
 */
export type SetUpOutcome =
  | { kind: "scheduled"; schedule: MissionSchedule; replay: boolean; note: MissionNote }
  | { kind: "final"; state: "expired" | "decided" | "unavailable"; note: MissionNote }
  | { kind: "error"; retry: boolean; note: MissionNote };

const ended = (state: "expired" | "decided" | "unavailable", text: string): SetUpOutcome => ({
  kind: "final",
  state,
  note: noteOf("info", text),
});
const refusedWith = (text: string, tone: MissionNote["tone"] = "error", retry = false): SetUpOutcome => ({
  kind: "error",
  retry,
  note: noteOf(tone, text),
});

/**
 * True while the repeat may or may not have been made: no answer, a server error, or an earlier
 * request still at work. A plain refusal such as a 409 with "schedule_cap" is settled.
 */
const isUnsettled = ({ status, code }: ScheduleFailure): boolean =>
  status === undefined || status >= 500 || code === "in_progress";

/**
 * Order matters here: expiry first, then the known codes, then the bare statuses. A 404 with
 * "conversation_not_found" thus gets its own text and does not end the set-up as unavailable.
 */
export function interpretScheduleCreate(answer: ScheduleAnswer, source: "direct" | "proposal"): SetUpOutcome {
  if (answer.ok) {
    const schedule = parseMissionSchedule(answer.body["schedule"]);
    // The engine accepted the request but its schedule could not be read. No retry is offered,
    // since the repeat may well exist, and the text sends the person to the list.
    if (!schedule) return refusedWith("QOR answered unexpectedly. Check Repeating missions.");
    const replay = answer.body["replay"] === true;
    const text = replay ? "This repeat was already set up." : `Repeat set up. ${scheduleStateNote(schedule).text}.`;
    return { kind: "scheduled", schedule, replay, note: noteOf("ok", text) };
  }
  const { status, code, message } = answer;
  if (code === "proposal_expired" || status === 410)
    return ended("expired", "Expired. Ask the agent to propose it again.");
  switch (code) {
    case "proposal_decided":
      return ended("decided", "This proposal was already decided.");
    case "schedule_cap":
      return refusedWith(
        `You can have at most ${MISSION_SCHEDULE_CAP} repeating missions. Pause or delete one first.`,
        "warn",
      );
    case "schedule_invalid":
    case "invalid_schedule":
      return refusedWith(message ? `Check the repeat: ${message}` : "Check the repeat and try again.");
    case "idempotency_key_reused":
      return refusedWith("That request was already used for a different mission. Try again.");
    case "conversation_not_found":
      return refusedWith("That conversation is not available. Open Bot Chat and try again.");
  }
  if (status === 404)
    return ended(
      "unavailable",
      source === "proposal" ? PROPOSAL_UNAVAILABLE : "Repeating missions are not available right now.",
    );
  if (status === 400)
    return refusedWith(message ? `Check the mission: ${message}` : "Check the mission and try again.");
  const text = status === undefined ? UNREACHABLE : "Could not set up the repeat. Try again.";
  return refusedWith(text, "error", isUnsettled(answer));
}

/**
 * Shared by the whole module, so a key outlives the form that caused it. Keys last 30 * 60,000 ms,
 * which is half an hour, and the store is limited to 50.
 */
const scheduleKeys = createRequestKeyStore({ ttlMs: 30 * 60_000, max: 50 });

/**
 * Checks mission, time and runner in that order and returns the first refusal without sending
 * anything.
 */
export async function createMissionSchedule(mission: NewMission, repeat: MissionRepeat): Promise<SetUpOutcome> {
  const checked = validateNewMission(mission);
  if (!checked.ok) return refusedWith(checked.error);
  const timed = validateMissionRepeat(repeat);
  if (!timed.ok) return refusedWith(timed.error);
  const runner = repeat.taskCapability?.trim() ?? "";
  if (runner && !isCapability(runner)) return refusedWith(PICK_RUNNER);
  const body = { ...checked.payload, ...timed.body, ...(runner && { task_capability: runner }) };
  // The complete body names the operation. The same mission sent again finds its former key, while
  // a change to the goal, time or runner makes it a different operation with its own key.
  const operation = `mission.schedule|${JSON.stringify(body)}`;
  const answer = await ask("", "POST", { ...body, client_request_id: scheduleKeys.acquire(operation) });
  // Released once the result is certain, so setting up the same repeat later on purpose counts as
  // new. After an unsettled answer the key stays, and the next try is recognisable as the same
  // request.
  if (answer.ok || !isUnsettled(answer)) scheduleKeys.release(operation);
  return interpretScheduleCreate(answer, "direct");
}

/**
 * Needs no request key: the proposal's own id identifies the request.
 */
export async function acceptScheduleProposal(proposalId: string): Promise<SetUpOutcome> {
  if (!isProposalId(proposalId)) return ended("unavailable", PROPOSAL_UNAVAILABLE);
  return interpretScheduleCreate(await ask("", "POST", { proposal_id: proposalId }), "proposal");
}

/**
 * `schedule` is null when the change succeeded but the returned schedule could not be read. "gone"
 * also covers an id that is not well formed.
 */
export type ScheduleChange = { kind: "ok"; schedule: MissionSchedule | null } | { kind: "gone" } | Failed;

function interpretChange(answer: ScheduleAnswer): ScheduleChange {
  if (answer.ok) return { kind: "ok", schedule: parseMissionSchedule(answer.body["schedule"]) };
  if (answer.status === 404) return { kind: "gone" };
  if (answer.code === "schedule_cap")
    return failed(
      `You can have at most ${MISSION_SCHEDULE_CAP} active repeating missions. Pause or delete one first.`,
      "warn",
    );
  if (answer.code === "schedule_completed")
    return failed("A one-time schedule that already ran cannot be resumed.", "info");
  return unreachableOr(answer, answer.message ?? "That did not work. Try again.");
}

export async function changeMissionSchedule(
  id: string,
  change: "pause" | "resume" | "delete",
): Promise<ScheduleChange> {
  // A malformed id cannot belong to a schedule, so it is answered like a 404 and never becomes
  // part of a path.
  if (!isScheduleId(id)) return { kind: "gone" };
  const path = safePath`/${id}`;
  // Pause and resume send an empty object, so they go out as JSON. Deleting sends no body.
  return interpretChange(await (change === "delete" ? ask(path, "DELETE") : ask(`${path}/${change}`, "POST", {})));
}

export async function listScheduleRunners(): Promise<
  { kind: "ok"; list: ScheduleRunnerList } | { kind: "unavailable" } | Failed
> {
  const answer = await ask("/capabilities");
  // Falsy for a failed request as well as for a list that cannot be read. The second case ends as
  // "unavailable" below, together with a 404.
  const list = answer.ok && parseScheduleRunners(answer.body);
  if (list) return { kind: "ok", list };
  if (answer.ok || answer.status === 404) return { kind: "unavailable" };
  return unreachableOr(answer, "Could not load who can run this. Try again.");
}

export async function setScheduleRunner(id: string, capability: string | null): Promise<ScheduleChange> {
  if (!isScheduleId(id)) return { kind: "gone" };
  // Blank text means automatic and is sent as an explicit null, which tells the engine to drop the
  // earlier choice. On creation the field is left out instead.
  const runner = capability?.trim() || null;
  if (runner && !isCapability(runner)) return failed(PICK_RUNNER);
  const path = safePath`/${id}/capability`;
  return interpretChange(await ask(path, "PUT", { task_capability: runner }));
}
