/*
 * Turns the engine's answers into typed records for the rest of the activity code. A page is
 * parsed row by row, each field being read from its name with underscores and given a plain
 * default where it is missing. Unreadable lists of users become empty, but unreadable metadata
 * throws and so refuses the whole page.
 */
import { recordOf, textOf } from "@core";
import { type ActorKind, parseActorKind } from "./actor-filter";

/** Something that happened in a channel. */
export interface ActivityRecord {
  id: string;
  channelId: string;
  /** A key of `ACTIVITY_TYPES`, or a type that this program does not know. */
  activityType: string;
  actorId: string;
  actorType: string;
  actorName: string;
  subjectId: string;
  subjectType: string;
  summary: string;
  /**
   * An object even where the engine sent JSON text.
   */
  metadata?: Record<string, unknown>;
  createdAt: string;
  channelName: string;
  channelSlug: string;
  channelType: string;
  /** The thread that a reply stands in. */
  parentId: string | null;
  mentionedUserIds: string[];
  threadParticipantIds: string[];
  actorKind?: ActorKind;
}

export interface ActivityPage {
  activities: ActivityRecord[];
  total: number;
  hasMore: boolean;
}

/**
 * Makes a missing text an empty one, so the text fields of a record are never undefined.
 */
const wordsOf = (value: unknown): string => textOf(value) ?? "";

/** The engine sends lists as they are or as JSON. */
export function parseUserIds(value: unknown): string[] {
  // Drops whatever is no string: "u1", 7 and null leave only "u1".
  if (Array.isArray(value)) return value.filter((id) => typeof id === "string");
  if (typeof value !== "string" || !value) return [];
  try {
    const parsed: unknown = JSON.parse(value);
    // The second call filters the parsed list like a direct one. JSON that holds something else,
    // such as an object, counts as no list.
    return Array.isArray(parsed) ? parseUserIds(parsed) : [];
  } catch {
    return [];
  }
}

/**
 * `JSON.parse` of the metadata is deliberately not caught here, unlike in `parseUserIds`. An empty
 * `parent_id` becomes null, so that "no thread" has just one form.
 */
export function parseActivity(value: unknown): ActivityRecord {
  const row = recordOf(value);
  const { metadata } = row;
  return {
    id: wordsOf(row["id"]),
    channelId: wordsOf(row["channel_id"]),
    activityType: wordsOf(row["activity_type"]),
    actorId: wordsOf(row["actor_id"]),
    actorType: wordsOf(row["actor_type"]),
    actorName: wordsOf(row["actor_name"]),
    subjectId: wordsOf(row["subject_id"]),
    subjectType: wordsOf(row["subject_type"]),
    summary: wordsOf(row["summary"]),
    metadata: metadata ? recordOf(typeof metadata === "string" ? JSON.parse(metadata) : metadata) : undefined,
    createdAt: wordsOf(row["created_at"]),
    channelName: wordsOf(row["channel_name"]),
    channelSlug: wordsOf(row["channel_slug"]),
    channelType: wordsOf(row["channel_type"]),
    parentId: wordsOf(row["parent_id"]) || null,
    mentionedUserIds: parseUserIds(row["mentioned_user_ids"]),
    threadParticipantIds: parseUserIds(row["thread_participant_ids"]),
    actorKind: parseActorKind(row["actor_kind"]),
  };
}

/**
 * An answer without a list, such as one that holds only an error, gives an empty page with a total
 * of 0. `hasMore` has to be exactly true, so a missing one ends the paging.
 */
export function parseActivityPage(answer: unknown): ActivityPage {
  const { activities, total, hasMore } = recordOf(answer);
  return {
    activities: Array.isArray(activities) ? activities.map(parseActivity) : [],
    total: typeof total === "number" ? total : 0,
    hasMore: hasMore === true,
  };
}
