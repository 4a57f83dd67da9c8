import { localStore, numberOf, recordOf } from "../../session";

const ACTORS = ["person", "agent", "app"];

/** Whose activity the user wants to see; "all" unless they have chosen. */
function readActorFilter(userId: string | undefined): string {
  const stored = localStore.get(`qor.activity.actorFilter.${userId ?? "anon"}`);
  return stored && ACTORS.includes(stored) ? stored : "all";
}

/** How much of the activity that the user wants to see is new. */
export function activityUnreadForActorFilter(summary: unknown, userId: string | undefined): number {
  const filter = readActorFilter(userId);
  const { unread, actorFilter, byActor } = recordOf(summary);
  const isSplit = typeof actorFilter === "string" && typeof byActor === "object" && byActor !== null;
  return numberOf(isSplit && filter !== "all" ? recordOf(recordOf(byActor)[filter])["unread"] : unread) ?? 0;
}
