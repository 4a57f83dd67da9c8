/*
 * Turns the raw daily report of an agent into checked, typed values. The report parser runs each
 * entry through the item parser, drops what that refuses, and then removes repeated ids. A broken
 * entry costs only itself, while a missing time span or item list costs the whole report.
 */
import { listOf } from "@core";
import { asFields, isText } from "../wire-values";
import { parseReportLink, type ReportLink } from "./report-link";
import { cleanReportText, parseReportTimestamp } from "./report-text";

const ITEMS_MAX = 60;
const ITEM_ID = /^[A-Za-z0-9_:.-]{1,160}$/;
const KINDS = ["failed_run", "waiting_approval", "waiting_ask", "completed_run"] as const;

export type DutyReportItemKind = (typeof KINDS)[number];

/** One thing that an agent did by itself, or that waits for somebody. */
export interface DutyReportItem {
  id: string;
  kind: DutyReportItemKind;
  occurredAt: string;
  /** The run gave up after its retries. */
  deadLetter: boolean;
  parked: boolean;
  /** An earlier report has listed it already. */
  reported: boolean;
  title: string | null;
  summary: string | null;
  link: ReportLink | null;
}

/** What an agent did by itself in a day. */
export interface DutyReport {
  since: string;
  until: string;
  items: DutyReportItem[];
  counts: { failed: number; waiting: number; completed: number };
  newCount: number | null;
}

/**
 * 2.9 becomes 2; -1, NaN and the text "3" become 0.
 */
const countOf = (value: unknown): number =>
  typeof value === "number" && Number.isFinite(value) && value >= 0 ? Math.floor(value) : 0;

/**
 * A later entry overwrites an earlier one in a Map, so going backwards leaves the content of the
 * first: [a1, a2, b] gives [a1, b]. The input array is not changed.
 */
export const onlyFirstOfId = <T extends { id: string }>(entries: readonly T[]): T[] =>
  [...new Map(entries.toReversed().map((entry) => [entry.id, entry])).values()].toReversed();

export function parseReportItem(value: unknown): DutyReportItem | null {
  const fields = asFields(value) ?? {};
  const { id } = fields;
  const kind = KINDS.find((known) => known === fields["kind"]);
  const occurredAt = parseReportTimestamp(fields["occurred_at"]);
  // Id, kind and time are required. The other fields fall back to false or null.
  if (!isText(id) || !ITEM_ID.test(id) || !kind || !occurredAt) return null;
  return {
    id,
    kind,
    occurredAt,
    deadLetter: fields["dead_letter"] === true,
    parked: fields["parked"] === true,
    reported: fields["reported"] === true,
    title: cleanReportText(fields["title"], 140),
    summary: cleanReportText(fields["summary"], 280),
    link: parseReportLink(asFields(fields["links"])?.["app"]),
  };
}

export function parseDutyReport(value: unknown): DutyReport | null {
  const fields = asFields(value) ?? {};
  const since = parseReportTimestamp(fields["since"]);
  const until = parseReportTimestamp(fields["until"]);
  if (!since || !until || !Array.isArray(fields["items"])) return null;
  const { failed, waiting, completed } = asFields(fields["counts"]) ?? {};
  // Null says that no number came, which differs from a count of 0.
  const newCount = fields["new_count"];
  // The cut comes before parsing, so refused and repeated entries use up places too: 60 raw
  // entries with one repeated id give 59 items.
  return {
    since,
    until,
    items: onlyFirstOfId(
      listOf(fields["items"])
        .slice(0, ITEMS_MAX)
        .flatMap((item) => parseReportItem(item) ?? []),
    ),
    counts: { failed: countOf(failed), waiting: countOf(waiting), completed: countOf(completed) },
    newCount: typeof newCount === "number" ? countOf(newCount) : null,
  };
}
