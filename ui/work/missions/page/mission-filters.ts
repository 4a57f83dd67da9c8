/*
 * Narrows the mission list to what one named filter keeps. Each filter pairs a value and a label
 * with a test on a mission's summary, and the type of permitted values is derived from that table.
 * Filtering looks the test up by its value, so a new row is enough to add a filter.
 */
import type { MissionListEntry, MissionSummary } from "../reading";

/**
 * Compares calendar days in the device's time zone, not the last 24 hours: at 00:10, something
 * updated at 23:50 no longer counts. A text that is no date gives "Invalid Date" and so fails.
 */
const isToday = (time: string | null): boolean =>
  time !== null && new Date(time).toDateString() === new Date().toDateString();

const GOES_ON = new Set<string | null>(["running", "planning", "ready", "queued"]);

const withStatus = (status: string) => (mission: MissionSummary) => mission.status === status;

/** An entry that could not be read passes only the first. */
export const MISSION_LIST_FILTERS = [
  { value: "all", label: "All", keeps: () => true },
  { value: "today", label: "Today", keeps: ({ updatedAt }: MissionSummary) => isToday(updatedAt) },
  { value: "running", label: "Running", keeps: ({ status }: MissionSummary) => GOES_ON.has(status) },
  { value: "blocked", label: "Blocked", keeps: withStatus("blocked") },
  {
    value: "awaiting_approval",
    label: "Awaiting approval",
    // Filters overlap: a running mission with 2 pending approvals passes both this and "running".
    // Once terminal, leftover approvals no longer count and only the status itself does.
    keeps: ({ status, terminal, totals }: MissionSummary) =>
      status === "awaiting_approval" || (!terminal && totals.pendingApprovals > 0),
  },
  {
    value: "awaiting_input",
    label: "Awaiting input",
    keeps: ({ status, terminal, totals }: MissionSummary) =>
      status === "awaiting_input" || (!terminal && totals.pendingInputs > 0),
  },
  { value: "completed", label: "Completed", keeps: withStatus("completed") },
] as const;

export type MissionFilter = (typeof MISSION_LIST_FILTERS)[number]["value"];

export function filterMissions(entries: readonly MissionListEntry[], filter: MissionFilter): MissionListEntry[] {
  const chosen = MISSION_LIST_FILTERS.find(({ value }) => value === filter);
  // The check for "all" comes first because entries with a null summary cannot be given to a test.
  return entries.filter(({ summary }) => filter === "all" || (summary !== null && chosen?.keeps(summary)));
}
