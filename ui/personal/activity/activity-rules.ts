/*
 * Works out what an activity record is to one reader: whether it mentions them, which tab it
 * belongs to, how it reads, which day it stands under and where it leads. isInTab and
 * describeActivity both ask isMention, so the mentions tab and the words "mentioned you" cannot
 * disagree. The functions keep no state and depend on their arguments and, for relative times, on
 * the clock.
 */
import { ageText, dateFormat, parseEngineTime, SHORT_DAY, timeText } from "@core";
import type { LucideIcon } from "lucide-react";
import type { ActivityRecord } from "./activity-record";
import { type ActivityBadge, type ActivityTab, activityType, MENTION_ICON, REPLY_ICON } from "./activity-types";

/** The signed-in user, as others mention them. */
export interface Reader {
  id?: string;
  handle?: string;
}

/**
 * "Jane A. Doe" becomes "jane-a-doe"; a blank name gives undefined, not an empty handle.
 */
export const handleOf = (name: string | undefined): string | undefined =>
  name?.trim().replace(/\s/g, "-").replaceAll(".", "").toLowerCase() || undefined;

export function isMention({ mentionedUserIds, metadata }: ActivityRecord, { id, handle }: Reader): boolean {
  if (id && mentionedUserIds.includes(id)) return true;
  // Entries must prove to be strings, which also keeps an undefined id or handle from matching an
  // undefined entry.
  const mentions = metadata?.["mentions"];
  return (
    Array.isArray(mentions) && mentions.some((name) => typeof name === "string" && (name === id || name === handle))
  );
}

export function isInTab(record: ActivityRecord, tab: ActivityTab, reader: Reader): boolean {
  switch (tab) {
    case "all":
      return true;
    case "mentions":
      return isMention(record, reader);
    case "threads":
      // A record without a parent is no reply, and a reader without an id is in no thread.
      return Boolean(record.parentId && reader.id && record.threadParticipantIds.includes(reader.id));
    case "dms":
      return record.channelType === "dm";
    case "reactions":
      return record.activityType === "reaction_added";
  }
}

export interface ActivityDescription {
  verb: string;
  badge: ActivityBadge;
  icon: LucideIcon;
}

/** What the entry is to this reader. */
export function describeActivity(record: ActivityRecord, reader: Reader): ActivityDescription {
  // Tested before the thread case, so a reply that mentions the reader reads as a mention.
  if (isMention(record, reader)) return { verb: "mentioned you", badge: "mention", icon: MENTION_ICON };
  if (record.parentId && record.subjectType === "message") {
    return { verb: "replied in a thread", badge: "thread", icon: REPLY_ICON };
  }
  return activityType(record.activityType);
}

const LONG_DAY = dateFormat("en-US", { weekday: "long", month: "short", day: "numeric" });

export function groupByDay(records: readonly ActivityRecord[]): { label: string; records: ActivityRecord[] }[] {
  // A Map keeps insertion order, so days come out in the order of their first records.
  const days = new Map<string, ActivityRecord[]>();
  for (const record of records) {
    const label = timeText(LONG_DAY, record.createdAt);
    days.set(label, [...(days.get(label) ?? []), record]);
  }
  return [...days].map(([label, ofDay]) => ({ label, records: ofDay }));
}

const WEEK_MS = 7 * 86_400_000;

/**
 * A time that cannot be parsed counts as now, so the difference is 0 and ageText words it; from
 * exactly seven days on, the date is shown.
 */
export const relativeActivityTime = (time: string, now = Date.now()): string =>
  now - (parseEngineTime(time) ?? now) >= WEEK_MS ? timeText(SHORT_DAY, time) : ageText(time, now);

export interface ActivitySource {
  slug: string;
  messageId: string | null;
  threadRootId?: string;
}

/** Where an entry leads, if anywhere. */
export function sourceOf(record: ActivityRecord, ownChannel?: string): ActivitySource | null {
  const slug = record.channelSlug || ownChannel;
  if (!slug) return null;
  const messageId = record.subjectType === "message" && record.subjectId ? record.subjectId : null;
  // The thread root is added only beside a message id; spreading null or an empty string adds no
  // key.
  return { slug, messageId, ...(messageId && record.parentId && { threadRootId: record.parentId }) };
}
