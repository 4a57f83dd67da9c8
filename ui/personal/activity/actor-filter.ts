/*
 * Parses the engine's unread summary, remembers each user's choice of actor and works out what is
 * unread under that choice. Engines differ: one that cannot tell actors apart leaves out part of
 * the summary, and actorFilterSupported is the test that the counting functions here rely on
 * before they use numbers by actor. Parsing leaves absent parts absent, because later steps read a
 * missing part differently from a zero. The functions that take a summary return new values and
 * leave it as it was.
 */
import { localStore, numberOf, recordOf } from "@core";

/** Raised once the user has seen all of their activity: the shell counts it as well. */
export const ACTIVITY_READ_EVENT = "qor:activity-read";

export const ACTOR_FILTERS = [
  { value: "all", label: "All", title: "Activity from everyone" },
  { value: "person", label: "People", title: "Only activity from people" },
  { value: "agent", label: "Agents", title: "Only activity from agents" },
  { value: "app", label: "Apps", title: "Only activity from apps and integrations" },
] as const;
export type ActorFilter = (typeof ACTOR_FILTERS)[number]["value"];
export type ActorKind = Exclude<ActorFilter, "all">;

const CATEGORIES = ["mentions", "threads", "dms", "reactions"] as const;
export type ActivityCategory = (typeof CATEGORIES)[number];
export type CategoryCounts = Partial<Record<ActivityCategory, number>>;

interface UnreadCounts {
  unread?: number;
  byCategory?: CategoryCounts;
}

/** How much is new since the user last marked the activity as read. */
export interface ActivityUnreadSummary extends UnreadCounts {
  lastReadAt?: string;
  /** Only from an engine that can tell actors apart. */
  actorFilter?: string;
  byActor?: Partial<Record<ActorKind, UnreadCounts>> | null;
}

const ACTOR_KINDS: readonly ActorKind[] = ["person", "agent", "app"];

/**
 * Gives undefined for "all" as well, since that is a filter and no kind of actor.
 */
export const parseActorKind = (value: unknown): ActorKind | undefined => ACTOR_KINDS.find((kind) => kind === value);

/**
 * Without a byCategory object the key is left out, and the feed then sorts records into tabs
 * itself. With one, all four categories are filled in: { mentions: 2 } becomes 2, 0, 0, 0.
 */
function parseCounts(value: unknown): UnreadCounts {
  const { unread, byCategory } = recordOf(value);
  const counts = recordOf(byCategory);
  return {
    unread: numberOf(unread),
    ...(byCategory !== null &&
      typeof byCategory === "object" && {
        byCategory: Object.fromEntries(CATEGORIES.map((name) => [name, numberOf(counts[name]) ?? 0])),
      }),
  };
}

/**
 * Keys are added only for values of the right type. A null byActor is dropped, which makes the
 * summary count as unsupported, and so are actor kinds that the answer adds beyond the known ones.
 */
export function parseUnreadSummary(answer: unknown): ActivityUnreadSummary {
  const { lastReadAt, actorFilter, byActor } = recordOf(answer);
  const actors = recordOf(byActor);
  return {
    ...parseCounts(answer),
    ...(typeof lastReadAt === "string" && { lastReadAt }),
    ...(typeof actorFilter === "string" && { actorFilter }),
    ...(typeof byActor === "object" &&
      byActor !== null && {
        byActor: Object.fromEntries(
          ACTOR_KINDS.flatMap((kind) => (actors[kind] ? [[kind, parseCounts(actors[kind])]] : [])),
        ),
      }),
  };
}

/**
 * An undefined and an empty user id share one key, the one ending in "anon".
 */
const keyOf = (userId: string | undefined) => `qor.activity.actorFilter.${userId || "anon"}`;

/**
 * A stored "all", a missing entry and an unknown word all end in the same fallback.
 */
export function readActorFilter(userId: string | undefined): ActorFilter {
  return parseActorKind(localStore.get(keyOf(userId))) ?? "all";
}

export const storeActorFilter = (userId: string | undefined, filter: ActorFilter): boolean =>
  localStore.set(keyOf(userId), filter);

export const actorFilterSupported = (summary: ActivityUnreadSummary | null | undefined): boolean =>
  typeof summary?.actorFilter === "string" && typeof summary.byActor === "object" && summary.byActor !== null;

/**
 * Stands in where an actor has no category counts: zeros, not undefined, as the engine does know
 * actors.
 */
const NO_COUNTS: CategoryCounts = { mentions: 0, threads: 0, dms: 0, reactions: 0 };

export function unreadForActorFilter(
  summary: ActivityUnreadSummary | null | undefined,
  filter: ActorFilter,
): { unread: number; byCategory?: CategoryCounts } {
  // An engine without actor counts cannot narrow anything, so every filter gets the full total.
  // byCategory stays undefined if the engine gave none.
  if (filter === "all" || !actorFilterSupported(summary)) {
    return { unread: summary?.unread ?? 0, byCategory: summary?.byCategory };
  }
  // With 5 unread in all and 3 from people, "person" gives 3, and an actor that the engine does
  // not name gives 0.
  const counts = summary?.byActor?.[filter];
  return { unread: counts?.unread ?? 0, byCategory: counts?.byCategory ?? NO_COUNTS };
}

/** Whether somebody has mentioned the user where the filter hides it: that must not count as read. */
export const hidesMention = (summary: ActivityUnreadSummary | null, filter: ActorFilter): boolean =>
  (filter === "agent" || filter === "app") &&
  actorFilterSupported(summary) &&
  (summary?.byActor?.person?.byCategory?.mentions ?? 0) > 0;

export const activityUnreadForActorFilter = (
  summary: ActivityUnreadSummary | null | undefined,
  userId: string | undefined,
): number => unreadForActorFilter(summary, readActorFilter(userId)).unread;

/** After everything was marked as read. The tabs keep their numbers: they say what came since the last visit. */
export function clearUnreadSummary(summary: ActivityUnreadSummary): ActivityUnreadSummary {
  const { byActor } = summary;
  if (!byActor) return { ...summary, unread: 0 };
  // An actor without an unread number keeps its counts untouched, so "not told" does not turn into
  // 0; the others get a copy with unread set to 0 and their categories kept.
  const cleared = ACTOR_KINDS.flatMap((kind) => {
    const counts = byActor[kind];
    return counts ? [[kind, counts.unread === undefined ? counts : { ...counts, unread: 0 }]] : [];
  });
  return { ...summary, unread: 0, byActor: Object.fromEntries(cleared) };
}

/**
 * Starts with "&", so it must follow a query that already has a parameter. An unsupported filter
 * is not sent.
 */
export const actorQueryParam = (filter: ActorFilter, supported: boolean): string =>
  supported && filter !== "all" ? `&actor=${filter}` : "";

/**
 * A record whose actor is unknown passes under every filter, so that it cannot vanish from all the
 * narrower ones.
 */
export const matchesActorFilter = ({ actorKind }: { actorKind?: ActorKind }, filter: ActorFilter): boolean =>
  filter === "all" || !actorKind || actorKind === filter;

export function actorUnreadCounts(
  summary: ActivityUnreadSummary | null | undefined,
): Record<ActorKind, number> | undefined {
  // Undefined tells the caller that there are no numbers by actor, as opposed to three zeros.
  if (!actorFilterSupported(summary)) return undefined;
  const countOf = (kind: ActorKind) => summary?.byActor?.[kind]?.unread ?? 0;
  return { person: countOf("person"), agent: countOf("agent"), app: countOf("app") };
}
