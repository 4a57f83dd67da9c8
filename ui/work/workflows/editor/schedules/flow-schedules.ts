/*
 * Reads and changes the schedules of a flow through admin requests, and puts them into words for
 * the user. Listed, created and updated schedules pass through the same schema, so the panel gets
 * rows of one shape even when single fields are missing or odd. The kinds on offer are fixed here,
 * while a kind that comes from the engine may be any text.
 */
import { dateFormat, listOf, recordOf, requestAsAdmin, timeText } from "@core";
import { z } from "zod";
import { flowPath } from "../../model";

/**
 * A value of another type gives null instead of failing the whole schedule.
 */
const optionalText = z.string().nullish().catch(null);

/**
 * The id alone has no fallback, because updates and deletes are addressed by it: without one the
 * parse throws. A broken enabled counts as off.
 */
const flowSchedule = z.object({
  id: z.string(),
  schedule_kind: z.string().catch(""),
  /** A moment, a number of minutes, or a time of day in UTC. */
  schedule_value: z.string().catch(""),
  input_message: optionalText,
  enabled: z.boolean().catch(false),
  next_run_at: optionalText,
  last_run_at: optionalText,
});

export type FlowSchedule = z.infer<typeof flowSchedule>;

export const SCHEDULE_KINDS = ["once", "interval", "daily"] as const;
export type ScheduleKind = (typeof SCHEDULE_KINDS)[number];

const HINTS: Record<ScheduleKind, string> = {
  once: "ISO datetime, e.g. 2026-06-10T09:00:00Z",
  interval: "minutes between runs (min 15)",
  daily: "HH:MM (24h UTC), e.g. 09:30",
};

export const scheduleValueHint = (kind: ScheduleKind): string => HINTS[kind];

export function describeSchedule({ schedule_kind: kind, schedule_value: value }: FlowSchedule): string {
  if (kind === "once") return `Once at ${value}`;
  // Any other kind reads as daily: "odd" with "09:30" gives "Daily at 09:30 UTC".
  return kind === "interval" ? `Every ${value} min` : `Daily at ${value} UTC`;
}

const moment = dateFormat(undefined, { dateStyle: "medium", timeStyle: "short" });

/**
 * Text that is no date is shown as it came, such as "soon"; null and empty text give a dash.
 */
export const formatScheduleTime = (text: string | null | undefined): string => timeText(moment, text, text || "—");

const flowSchedulesPath = (flowId: string) => `${flowPath(flowId)}/schedules`;
/**
 * The id is encoded to stay one part of the path: "a/b" becomes "a%2Fb".
 */
const schedulePath = (flowId: string, id: string) => `${flowSchedulesPath(flowId)}/${encodeURIComponent(id)}`;
const parseSchedule = (answer: unknown) => flowSchedule.parse(recordOf(answer)["schedule"]);

export const listFlowSchedules = (flowId: string): Promise<FlowSchedule[]> =>
  requestAsAdmin(flowSchedulesPath(flowId), {
    // One row without a text id fails the whole list, not just that row.
    parse: (answer) => listOf(recordOf(answer)["schedules"]).map((row) => flowSchedule.parse(row)),
  });

export interface NewSchedule {
  kind: ScheduleKind;
  value: string;
  /**
   * Empty means none: input_message is then left out of the request.
   */
  message: string;
}

export const createFlowSchedule = (flowId: string, { kind, value, message }: NewSchedule): Promise<FlowSchedule> =>
  requestAsAdmin(flowSchedulesPath(flowId), {
    method: "POST",
    makesOne: true,
    json: { schedule_kind: kind, schedule_value: value, ...(message && { input_message: message }) },
    parse: parseSchedule,
  });

export const updateFlowSchedule = (flowId: string, id: string, enabled: boolean): Promise<FlowSchedule> =>
  requestAsAdmin(schedulePath(flowId, id), { method: "PUT", json: { enabled }, parse: parseSchedule });

export const deleteFlowSchedule = (flowId: string, id: string): Promise<unknown> =>
  requestAsAdmin(schedulePath(flowId, id), { method: "DELETE" });
