/*
 * Holds messages in the local database until they are removed, each row stamped with the stored
 * user's id, which also filters what is read back.
 */
import { getAuth } from "./local-store-auth";
import { getDb } from "./local-store-database";

export interface OfflineQueueRow {
  id: string;
  channel_slug: string;
  content: string;
  parent_id: string | null;
  created_at: number;
}

/** A row belongs to the user who wrote it: the next one to sign in must never send it under their own name. */
export function queueMessage(id: string, slug: string, content: string, parentId?: string | null): void {
  // OR IGNORE skips a row that breaks a uniqueness constraint instead of throwing.
  getDb()
    .prepare(
      "INSERT OR IGNORE INTO offline_queue (id, channel_slug, content, parent_id, user_id) VALUES (?, ?, ?, ?, ?)",
    )
    .run(id, slug, content, parentId || null, storedUserId());
}

export function getOfflineQueue(slug?: string | null): OfflineQueueRow[] {
  // A null slug lifts the channel filter. Without a stored user `user_id = NULL` matches nothing,
  // so only rows without an owner come back. The rowid orders rows of equal time.
  return getDb()
    .prepare<{ slug: string | null; user: string | null }, OfflineQueueRow>(
      `SELECT id, channel_slug, content, parent_id, created_at FROM offline_queue
       WHERE (user_id IS NULL OR user_id = @user) AND (@slug IS NULL OR channel_slug = @slug)
       ORDER BY created_at, rowid`,
    )
    .all({ slug: slug || null, user: storedUserId() });
}

export function removeOfflineMessage(id: string): void {
  getDb().prepare("DELETE FROM offline_queue WHERE id = ?").run(id);
}

/**
 * An empty slug counts as none and empties the whole queue.
 */
export function clearOfflineQueue(slug?: string | null): void {
  if (slug) getDb().prepare("DELETE FROM offline_queue WHERE channel_slug = ?").run(slug);
  else getDb().prepare("DELETE FROM offline_queue").run();
}

/**
 * Broken JSON and a missing or falsy id give null; a numeric 42 becomes "42".
 */
function storedUserId(): string | null {
  const stored = getAuth("user_data");
  if (!stored) return null;
  try {
    const user: unknown = JSON.parse(stored);
    return typeof user === "object" && user !== null && "id" in user && user.id ? String(user.id) : null;
  } catch {
    return null;
  }
}
