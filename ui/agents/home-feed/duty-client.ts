/*
 * Reads and saves an agent's daily report and its settings over HTTP, and lists the hours that can
 * be picked for delivery. Reads and saves share one request helper, which turns each outcome into
 * a DutyResult, so callers branch on `state` and need not catch network errors. An answer counts
 * as data only after a parser has accepted it.
 */
import { fetchWithTimeout, userHeaders } from "@core";
import { asFields } from "../wire-values";
import { type DutyReport, parseDutyReport } from "./duty-report";
import type { Fetcher } from "./home-events";
import { parseReportTimestamp } from "./report-text";

export interface DutySettings {
  enabled: boolean;
  /** The whole hour at which the report comes, in UTC. */
  hourUtc: number;
  /** Also as a direct message in Slack. */
  slack: boolean;
}

/** "disabled": this agent has no daily report. */
export type DutyResult<T> = { state: "ok"; data: T } | { state: "disabled" } | { state: "unavailable" };

/**
 * The presence of `changes` makes this a PUT with a JSON body; without it the request is a plain
 * read. When `read` gives null, the result is "unavailable".
 */
async function ask<T>(
  agent: string,
  path: string,
  read: (answer: Record<string, unknown>) => T | null,
  { changes, fetcher = fetchWithTimeout }: { changes?: object; fetcher?: Fetcher },
): Promise<DutyResult<T>> {
  if (!agent) return { state: "unavailable" };
  const headers = { ...userHeaders(), ...(changes && { "Content-Type": "application/json" }) };
  const init = changes ? { method: "PUT", headers, body: JSON.stringify(changes) } : { headers };
  try {
    const response = await fetcher(`/api/user/agents/${encodeURIComponent(agent)}/duty-report${path}`, init);
    // Tested before `response.ok`, or a 404 would end up as "unavailable" like other failures.
    if (response.status === 404) return { state: "disabled" };
    // A body that is not JSON rejects here and lands in the catch below.
    const data = response.ok ? read(asFields(await response.json()) ?? {}) : null;
    return data ? { state: "ok", data } : { state: "unavailable" };
  } catch {
    return { state: "unavailable" };
  }
}

function parseSettings(value: unknown): DutySettings | null {
  const { enabled, hour_utc: hourUtc, slack } = asFields(value) ?? {};
  if (typeof enabled !== "boolean" || typeof slack !== "boolean") return null;
  // An hour such as 24 or 7.5 rejects the settings as a whole; nothing is rounded or clamped.
  if (typeof hourUtc !== "number" || !Number.isInteger(hourUtc) || hourUtc < 0 || hourUtc > 23) return null;
  return { enabled, hourUtc, slack };
}

export const fetchDutyReport = (agent: string, fetcher?: Fetcher): Promise<DutyResult<DutyReport>> =>
  ask(agent, "", ({ report }) => parseDutyReport(report), { fetcher });

export type KnownDutySettings = DutySettings & { lastReportedAt: string | null };

export const fetchDutyReportSettings = (agent: string, fetcher?: Fetcher): Promise<DutyResult<KnownDutySettings>> =>
  ask(
    agent,
    "/settings",
    (answer) => {
      const settings = parseSettings(answer["settings"]);
      return settings && { ...settings, lastReportedAt: parseReportTimestamp(answer["last_reported_at"]) };
    },
    { fetcher },
  );

/**
 * Only the fields passed in are sent. The hour is compared with undefined, so 0, midnight UTC, is
 * still sent.
 */
export const saveDutyReportSettings = (
  agent: string,
  { hourUtc, ...changes }: Partial<DutySettings>,
  fetcher?: Fetcher,
): Promise<DutyResult<DutySettings>> =>
  ask(agent, "/settings", ({ settings }) => parseSettings(settings), {
    changes: { ...changes, ...(hourUtc !== undefined && { hour_utc: hourUtc }) },
    fetcher,
  });

export interface DeliveryHour {
  utc: number;
  localMinutes: number;
  label: string;
}

/** The hours to choose from, as clocks here show them. The offset is UTC minus local time, in minutes. */
export const deliveryHourOptions = (offset: number): DeliveryHour[] =>
  Array.from({ length: 24 }, (_, utc) => {
    // The remainder of a negative number is negative in JavaScript, hence the added day. With
    // offset 480, 3:00 UTC gives 180 - 480 = -300, then 1140, shown as "7:00 PM".
    const localMinutes = (((utc * 60 - offset) % 1440) + 1440) % 1440;
    const hour = Math.floor(localMinutes / 60);
    const minutes = String(localMinutes % 60).padStart(2, "0");
    // Hours 0 and 12 both leave 0 after `% 12` and are shown as 12.
    return { utc, localMinutes, label: `${hour % 12 || 12}:${minutes} ${hour < 12 ? "AM" : "PM"}` };
  }).sort((one, other) => one.localMinutes - other.localMinutes);
