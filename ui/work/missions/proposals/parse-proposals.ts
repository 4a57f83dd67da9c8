/*
 * Reads an agent's tool results into proposals that cards can show, and trusts nothing about their
 * shape. Each of the two main parsers first unpacks the result, checks its kind and ids, and then
 * builds the proposal from smaller parsers for tasks, schedule and expiry. Without the essentials
 * the answer is null; optional fields become null, empty or shortened instead, so one bad detail
 * does not cost the whole proposal. The limits are those that missions and tasks have elsewhere.
 */
import { isMissionId, parseEngineTime } from "@core";
import { isRecord, type UnknownRecord } from "@shared/is-record";
import { MISSION_TASK_LIMITS, type MissionTask } from "../mission/mission-task";
import { filledText, recordsIn, textUpTo } from "../mission/wire-fields";
import { MISSION_LIMITS } from "./validate-new-mission";

export interface ProposalSchedule {
  kind: "once" | "daily" | "interval";
  value: string;
  timezone: string;
  /** 0 is Sunday; null for every day. */
  weekdays: number[] | null;
  nextRunAt: string | null;
}

interface Expiry {
  /**
   * In milliseconds; null when no readable time was given, which is not the same as expired.
   */
  expiresMs: number | null;
}

/** An agent's wish to begin a mission. Nothing exists until its person confirms. */
export interface MissionDelegationProposal extends Expiry {
  id: string;
  conversationId: string | null;
  title: string;
  goal: string;
  successCriteria: string[];
  constraints: string[];
  tasks: MissionTask[];
  schedule: ProposalSchedule | null;
}

/** An agent's wish to add tasks to a mission. */
export interface MissionPlanProposal extends Expiry {
  id: string;
  missionId: string;
  title: string;
  tasks: MissionTask[];
}

const MAX_RESULT = 64_000;
/**
 * Letters, digits, "_" and "-" only, 1 to 64 of them. Callers put such an id into request paths,
 * so a slash or an empty text must not pass.
 */
const PROPOSAL_ID = /^[\w-]{1,64}$/;

export const isProposalId = (value: unknown): value is string => typeof value === "string" && PROPOSAL_ID.test(value);

/** The texts that are more than blanks, so many and so long as a mission may have. */
const wordsIn = (value: unknown, most: number, longest: number): string[] =>
  (Array.isArray(value) ? value : [])
    .filter((entry): entry is string => typeof entry === "string" && entry.trim() !== "")
    .slice(0, most)
    .map((entry) => entry.slice(0, longest));

/**
 * Accepts what `Date.parse` can read. The length is tested first, so an overlong text is not
 * parsed at all.
 */
export const isDate = (value: unknown, longest = Number.POSITIVE_INFINITY): value is string =>
  typeof value === "string" && value.length <= longest && !Number.isNaN(Date.parse(value));

/** "1,3" as Monday and Wednesday; anything else means every day. */
export const parseWeekdays = (value: unknown): number[] | null =>
  typeof value === "string" && /^[0-6](,[0-6])*$/.test(value) ? value.split(",").map(Number) : null;

const SCHEDULE_KINDS = ["once", "daily", "interval"] as const;
/**
 * Gives the listed kind itself and not the input, which is how an unknown value gets its narrow
 * type without a cast.
 */
export const scheduleKindOf = (value: unknown): ProposalSchedule["kind"] | undefined =>
  SCHEDULE_KINDS.find((kind) => kind === value);

/**
 * All or nothing for kind, value and time zone: without one of them there is no schedule.
 * Unreadable weekdays or a bad next run only become null.
 */
export function parseProposalSchedule(from: unknown): ProposalSchedule | null {
  if (!isRecord(from)) return null;
  const { kind, next_run_at: next } = from;
  const [value, timezone] = [from["value"], from["timezone"]].map((text) => {
    const filled = filledText(text);
    // Too long means refused, not cut: a shortened time zone or value would be a different one.
    return filled && filled.length <= 64 ? filled : null;
  });
  const known = scheduleKindOf(kind);
  if (!known || !value || !timezone) return null;
  return {
    kind: known,
    value,
    timezone,
    weekdays: parseWeekdays(from["weekdays"]),
    nextRunAt: isDate(next, 64) ? next : null,
  };
}

export function parseProposedTask(from: unknown): MissionTask | null {
  const title = isRecord(from) ? filledText(from["title"]) : null;
  // The title is the one thing a task needs. The second `isRecord` adds no new condition; it lets
  // the compiler know the type for the fields below.
  if (!title || !isRecord(from)) return null;
  // `criteria` is how many acceptance criteria are kept and `criterion` how long each may be, a
  // length that also holds for the single criterion. The rest are lengths of the named texts.
  const { criteria, criterion, ...limits } = MISSION_TASK_LIMITS;
  return {
    title: title.slice(0, limits.title),
    description: textUpTo(from["description"], limits.description),
    acceptanceCriteria: wordsIn(from["acceptance_criteria"] ?? from["acceptanceCriteria"], criteria, criterion),
    capability: textUpTo(from["capability"], limits.capability),
    criterion: textUpTo(from["criterion"], criterion) || null,
  };
}

/**
 * An unreadable task is left out and the others stay, since `flatMap` adds nothing for an empty
 * list.
 */
const tasksIn = (value: unknown): MissionTask[] =>
  recordsIn(value, MISSION_TASK_LIMITS.tasks).flatMap((task) => parseProposedTask(task) ?? []);

const expiryOf = (value: unknown): Expiry => ({ expiresMs: isDate(value, 64) ? parseEngineTime(value) : null });

/** A tool's result comes as an object or as its JSON text. */
function resultOf(value: unknown): UnknownRecord | null {
  if (typeof value !== "string") return isRecord(value) ? value : null;
  // Measured before parsing, so a huge text costs no work. It is refused and not cut, as cut JSON
  // would not parse.
  if (value.length > MAX_RESULT) return null;
  try {
    const parsed: unknown = JSON.parse(value);
    return isRecord(parsed) ? parsed : null;
  } catch {
    return null;
  }
}

export function parseDelegationProposal(value: unknown): MissionDelegationProposal | null {
  const from = resultOf(value);
  // Here `ok` has to be true; a result that lacks it is no proposal.
  if (from?.["ok"] !== true || from["kind"] !== "mission_delegation_proposal") return null;
  const { proposal_id: id, conversation_id: conversationId } = from;
  const goal = textUpTo(from["goal"], MISSION_LIMITS.goal);
  // The goal was shortened but not trimmed, so blanks alone have to be ruled out here. The title
  // may be empty, and so may the tasks.
  if (!isProposalId(id) || !goal.trim()) return null;
  return {
    id,
    conversationId: typeof conversationId === "string" && conversationId.length <= 200 ? conversationId : null,
    title: textUpTo(from["title"], MISSION_LIMITS.title),
    goal,
    successCriteria: wordsIn(from["success_criteria"], MISSION_LIMITS.criteria, MISSION_LIMITS.criterion),
    constraints: wordsIn(from["constraints"], MISSION_LIMITS.constraints, MISSION_LIMITS.constraint),
    tasks: tasksIn(from["tasks"]),
    schedule: parseProposalSchedule(from["schedule"]),
    ...expiryOf(from["expires_at"]),
  };
}

export function parsePlanProposal(value: unknown): MissionPlanProposal | null {
  const from = resultOf(value);
  // Less strict than for a delegation: only an explicit `ok: false` is refused, and a result
  // without the field passes.
  if (!from || from["ok"] === false || from["kind"] !== "mission_plan_proposal") return null;
  // Either name is accepted for both ids. The second is looked at only if the first is absent or
  // null, not if it is malformed.
  const id = from["proposal_id"] ?? from["id"];
  const missionId = from["mission_id"] ?? from["cwl_mission_id"];
  const tasks = tasksIn(from["tasks"]);
  // A plan is nothing but its tasks, so one whose tasks were all unreadable is dropped too.
  if (!isProposalId(id) || !isMissionId(missionId) || tasks.length === 0) return null;
  return {
    id,
    missionId: missionId.toLowerCase(),
    title: textUpTo(from["title"] ?? from["mission_title"], MISSION_LIMITS.title),
    tasks,
    ...expiryOf(from["expires_at"]),
  };
}
