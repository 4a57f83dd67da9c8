/*
 * Keeps the choices that decide about notifications: flags per channel, demoted agents, a
 * quiet-hours schedule and one overall switch. Each read or write calls choicesOfUser first, even
 * for the switch, which lies in the settings table and makes no use of the result. The checks are
 * independent of each other, so a caller has to combine them itself.
 */
import type { DndSchedule, NotifPrefRow } from "../../shared/bridge";
import { getSetting, setSetting } from "./local-store-auth";
import { choicesOfUser, ENABLED } from "./notification-choices";

export function getNotifPrefs(): NotifPrefRow[] {
  return choicesOfUser().prepare<[], NotifPrefRow>("SELECT * FROM notification_prefs ORDER BY channel_slug").all();
}

type ChannelFlag = "muted" | "mention_only";

/**
 * A column name can't be bound as a parameter, so the flag becomes part of the SQL; its type
 * admits just the two columns. Both flags share one row per channel, and the update touches only
 * the given one: muting a channel leaves mention_only as it was. A missing or empty name keeps the
 * stored one.
 */
function setChannelFlag(flag: ChannelFlag, slug: string, on: boolean, name?: string | null): void {
  choicesOfUser()
    .prepare(
      `INSERT INTO notification_prefs (channel_slug, channel_name, ${flag}) VALUES (?, ?, ?)
       ON CONFLICT (channel_slug) DO UPDATE SET
         channel_name = coalesce(excluded.channel_name, channel_name),
         ${flag} = excluded.${flag},
         updated_at = unixepoch()`,
    )
    .run(slug, name || null, on ? 1 : 0);
}

function hasChannelFlag(flag: ChannelFlag, slug: string): boolean {
  return !!choicesOfUser().prepare(`SELECT 1 FROM notification_prefs WHERE channel_slug = ? AND ${flag} = 1`).get(slug);
}

export const setChannelMuted = (slug: string, muted: boolean, name?: string | null) =>
  setChannelFlag("muted", slug, muted, name);
export const setChannelMentionOnly = (slug: string, mentionOnly: boolean, name?: string | null) =>
  setChannelFlag("mention_only", slug, mentionOnly, name);
export const isChannelMuted = (slug: string) => hasChannelFlag("muted", slug);
export const isChannelMentionOnly = (slug: string) => hasChannelFlag("mention_only", slug);

export function setAgentDemoted(slug: string, demoted: boolean): void {
  // The insert names no value for demoted, so the column's default of 1 applies. Promoting deletes
  // the row.
  if (demoted) choicesOfUser().prepare("INSERT OR REPLACE INTO demoted_agents (agent_slug) VALUES (?)").run(slug);
  else choicesOfUser().prepare("DELETE FROM demoted_agents WHERE agent_slug = ?").run(slug);
}

export function isAgentDemoted(slug: string): boolean {
  return !!choicesOfUser().prepare("SELECT 1 FROM demoted_agents WHERE agent_slug = ? AND demoted = 1").get(slug);
}

export function getDemotedAgents(): string[] {
  return choicesOfUser()
    .prepare<[], { agent_slug: string }>("SELECT agent_slug FROM demoted_agents WHERE demoted = 1 ORDER BY agent_slug")
    .all()
    .map((row) => row.agent_slug);
}

export function getDndSchedule(): DndSchedule {
  const schedule = choicesOfUser().prepare<[], DndSchedule>("SELECT * FROM dnd_schedule WHERE id = 1").get();
  // The schema inserts row 1 at every start, and setDndSchedule relies on it too: its update would
  // change nothing without the row.
  if (!schedule) throw new Error("The do-not-disturb schedule is missing");
  return schedule;
}

export function setDndSchedule(schedule: DndSchedule): void {
  choicesOfUser()
    .prepare("UPDATE dnd_schedule SET enabled = ?, start_time = ?, end_time = ?, days = ? WHERE id = 1")
    .run(schedule.enabled ? 1 : 0, schedule.start_time, schedule.end_time, schedule.days);
}

/**
 * In the order of Date.getDay(), where 0 is Sunday. The names must match those in the
 * comma-separated days text.
 */
const WEEKDAYS = ["sun", "mon", "tue", "wed", "thu", "fri", "sat"] as const;

/** The day is that of the moment asked about: a Friday night's quiet hours end at midnight unless Saturday has them too. */
export function isDndActive(): boolean {
  const schedule = choicesOfUser().prepare<[], DndSchedule>("SELECT * FROM dnd_schedule WHERE id = 1").get();
  if (!schedule?.enabled) return false;
  const now = new Date();
  if (!schedule.days?.includes(WEEKDAYS[now.getDay()] ?? "")) return false;

  const minute = now.getHours() * 60 + now.getMinutes();
  const start = minuteOfDay(schedule.start_time);
  const end = minuteOfDay(schedule.end_time);
  // The end is exclusive, and a start after the end spans midnight. For 22:00 to 08:00, that is
  // 1320 and 480, 23:30 (1410) and 07:59 (479) are quiet, 08:00 is not. Equal times give no quiet
  // minute. With an empty start the second case applies, and it is quiet from midnight to the end.
  return start <= end ? start <= minute && minute < end : minute >= start || minute < end;
}

/** NaN for a time that was left empty, so that its side of the window never holds. */
function minuteOfDay(time: string | null): number {
  const parts = /^(\d+):(\d+)$/.exec(time ?? "");
  return parts ? Number(parts[1]) * 60 + Number(parts[2]) : Number.NaN;
}

/** On unless it was switched off. */
export function isNotificationsEnabled(): boolean {
  choicesOfUser();
  return getSetting(ENABLED) !== "0";
}

export function setNotificationsEnabled(enabled: boolean): void {
  choicesOfUser();
  setSetting(ENABLED, enabled ? "1" : "0");
}
