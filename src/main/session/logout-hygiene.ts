import type { LogoutResult } from "../../shared/bridge";
import type { ViewTeardownOutcome } from "../windows/view-registry";

/** The user's part of a storage partition's name. The embedded views build their names with this same rule. */
export function sanitizeUid(id: unknown): string {
  return (
    String(id ?? "")
      .replace(/[^A-Za-z0-9_-]/g, "_")
      .slice(0, 64) || "anon"
  );
}

/** What a signed-in user's tools may have filled. The partitions without a user serve one person at a time. */
export function logoutPartitions(uid: unknown): string[] {
  const user = sanitizeUid(uid);
  return [
    "persist:n8n",
    `persist:n8n:${user}`,
    "persist:skarvel",
    `persist:skarvel:${user}`,
    "persist:loomcart",
    `persist:wiki:${user}`,
  ];
}

export interface LogoutWipe {
  uid: unknown;
  sessionFactory: (partition: string) => { clearStorageData(): Promise<void> };
  destroyViews?: () => ViewTeardownOutcome[];
}

/** Ends when every partition has settled. It never raises: what could not be wiped is named in the result. */
export async function performLogoutWipe({ uid, sessionFactory, destroyViews }: LogoutWipe) {
  // A view that still exists would keep the session in memory and write it back after the wipe.
  const views = tearDown(destroyViews);
  const partitions: LogoutResult["wiped"] = await Promise.all(
    logoutPartitions(uid).map(async (partition) => {
      try {
        await sessionFactory(partition).clearStorageData();
        return { partition, ok: true };
      } catch {
        return { partition, ok: false };
      }
    }),
  );
  return { views, partitions };
}

function tearDown(destroyViews: LogoutWipe["destroyViews"]): ViewTeardownOutcome[] {
  try {
    return destroyViews?.() ?? [];
  } catch {
    return [];
  }
}
