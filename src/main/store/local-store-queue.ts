import { getDb } from "./local-store-database";
import { storedUserId } from "./local-store-user";

export interface OfflineQueueRow {
  id: string;
  channel_slug: string;
  content: string;
  parent_id: string | null;
  created_at: number;
}

/** A row belongs to the user who wrote it: the next one to sign in must never send it under their own name. */
export function queueMessage(id: string, slug: string, content: string, parentId?: string | null): void {
  getDb()
    .prepare(
      `INSERT INTO offline_queue (id, channel_slug, content, parent_id, user_id) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT (id) DO NOTHING`,
    )
    .run(id, slug, content, parentId || null, storedUserId());
}

export function getOfflineQueue(slug?: string | null): OfflineQueueRow[] {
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

export function clearOfflineQueue(slug?: string | null): void {
  if (slug) getDb().prepare("DELETE FROM offline_queue WHERE channel_slug = ?").run(slug);
  else getDb().prepare("DELETE FROM offline_queue").run();
}
