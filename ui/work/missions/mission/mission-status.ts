/*
 * Turns the engine's status and coverage codes into the label, tone and icon that a screen shows.
 * Two maps hold the known codes, and the lookup functions fall back to a humanized label with no
 * tone for a code that the maps lack. The tables also carry meaning beyond looks: the set of ended
 * statuses and the test for a met criterion are both derived from them.
 */
import type { Tone } from "@core";
import {
  BadgeCheck,
  Circle,
  CircleCheck,
  CircleDashed,
  CircleDot,
  CircleMinus,
  CirclePause,
  CircleQuestionMark,
  CircleSlash,
  CircleX,
  FileQuestionMark,
  ListChecks,
  type LucideIcon,
  MessageCircleQuestionMark,
  Route,
  ShieldAlert,
} from "lucide-react";
import { humanizeCode } from "./mission-text";

export interface Standing {
  label: string;
  /** Nothing for what needs no colour. */
  tone: Tone | undefined;
  icon: LucideIcon;
}

export interface MissionStatusInfo extends Standing {
  terminal: boolean;
}

const info = (label: string, tone: Tone | undefined, icon: LucideIcon, terminal = false): MissionStatusInfo => ({
  label,
  tone,
  icon,
  terminal,
});

/**
 * A Map finds only the keys set here. With an object literal, a status such as "constructor" would
 * hit an inherited member.
 */
export const MISSION_STATUS_INFO: ReadonlyMap<string, MissionStatusInfo> = new Map([
  ["queued", info("Queued", undefined, CircleDashed)],
  ["planning", info("Planning", "working", Route)],
  ["ready", info("Ready", "working", ListChecks)],
  ["running", info("Running", "working", CircleDot)],
  ["awaiting_approval", info("Awaiting approval", "attention", ShieldAlert)],
  ["awaiting_input", info("Awaiting input", "attention", MessageCircleQuestionMark)],
  ["blocked", info("Blocked", "danger", CircleMinus)],
  ["paused", info("Paused", undefined, CirclePause)],
  ["completed", info("Completed", "ok", CircleCheck, true)],
  ["failed", info("Failed", "danger", CircleX, true)],
  ["cancelled", info("Cancelled", undefined, CircleSlash, true)],
]);

/**
 * Derived from the table, so a status marked terminal there joins the set by itself: now
 * completed, failed and cancelled.
 */
export const MISSION_TERMINAL_STATUSES: ReadonlySet<string> = new Set(
  [...MISSION_STATUS_INFO].flatMap(([status, { terminal }]) => (terminal ? [status] : [])),
);

export function missionStatusInfo(status: string | null, terminal = false): MissionStatusInfo {
  if (status === null) return info("Not synced yet", undefined, CircleQuestionMark);
  const known = MISSION_STATUS_INFO.get(status);
  // The caller can add an end but not take one away: "completed" with false stays terminal, and
  // "running" with true becomes terminal.
  if (known) return { ...known, terminal: known.terminal || terminal };
  // A code of separators alone, such as "--", humanizes to "", hence the second label.
  return info(humanizeCode(status) || "Unknown status", undefined, CircleQuestionMark, terminal);
}

const covered = (label: string, tone: Tone | undefined, icon: LucideIcon): Standing => ({ label, tone, icon });

/** How far a success criterion is. */
export const CRITERION_COVERAGE_INFO: ReadonlyMap<string, Standing> = new Map([
  ["unmapped", covered("Unmapped", undefined, Circle)],
  ["not_met", covered("Not met", undefined, Circle)],
  ["blocked", covered("Blocked", "danger", CircleMinus)],
  ["in_progress", covered("In progress", "working", CircleDot)],
  ["evidence_missing", covered("Evidence missing", "attention", FileQuestionMark)],
  ["met", covered("Met", "ok", CircleCheck)],
  ["verified", covered("Verified", "ok", BadgeCheck)],
]);

export const coverageInfo = (coverage: string): Standing =>
  CRITERION_COVERAGE_INFO.get(coverage) ?? covered(humanizeCode(coverage) || "Unknown", undefined, CircleQuestionMark);

/**
 * Rests on the tone: met and verified count, an unknown coverage has no tone and does not. Giving
 * another entry the "ok" tone would make it count as met.
 */
export const isCriterionMet = ({ coverage }: { coverage: string }): boolean => coverageInfo(coverage).tone === "ok";
