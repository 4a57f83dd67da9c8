import type { MessagePicture, UnsentMessage } from "../../shared/bridge";
import { threadDraftKey } from "../../shared/draft-names";
import { decrypted, encrypted, getDb } from "./local-store-database";
import { keepAnyway } from "./local-store-room";
import { endDraft } from "./local-store-texts";
import { storedUserId } from "./local-store-user";

export interface OfflineQueueRow {
  id: string;
  channel_slug: string;
  content: string;
  parent_id: string | null;
  created_at: number;
  /** A reply that also goes to the channel. */
  also_send?: true;
  /** Not uploaded yet; the content then lacks what refers to them. */
  pictures?: MessagePicture[];
  /** The engine did not take it: it waits for its author. */
  refused?: true;
}

type StoredRow = Omit<OfflineQueueRow, "also_send" | "pictures" | "refused"> & {
  also_send: number;
  pictures: string | null;
  refused: number;
};

export type QueueExtras = Pick<OfflineQueueRow, "also_send" | "pictures">;

/**
 * A row belongs to the user who wrote it: the next one to sign in must never send it under their own name. To queue it
 * again is to try again what was refused.
 */
export function queueMessage(
  id: string,
  slug: string,
  content: string,
  parentId?: string | null,
  { also_send, pictures }: QueueExtras = {},
): void {
  const row = [
    id,
    slug,
    encrypted(content),
    parentId || null,
    storedUserId(),
    also_send ? 1 : 0,
    pictures?.length ? encrypted(JSON.stringify(pictures)) : null,
  ];
  // Together: a crash in between would leave the text in the box as well, to be sent once more.
  const keep = getDb().transaction(() => {
    getDb()
      .prepare(
        `INSERT INTO offline_queue (id, channel_slug, content, parent_id, user_id, also_send, pictures)
         VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT (id) DO UPDATE SET refused = 0`,
      )
      .run(...row);
    endDraft(parentId ? threadDraftKey(slug, parentId) : slug, content);
  });
  keepAnyway(keep);
}

/** In the order of writing, which the clock need not have followed. */
export function getOfflineQueue(slug?: string | null): OfflineQueueRow[] {
  return getDb()
    .prepare<{ slug: string | null; user: string | null }, StoredRow>(
      `SELECT id, channel_slug, content, parent_id, created_at, also_send, pictures, refused FROM offline_queue
       WHERE (user_id IS NULL OR user_id = @user) AND (@slug IS NULL OR channel_slug = @slug)
       ORDER BY rowid`,
    )
    .all({ slug: slug || null, user: storedUserId() })
    .flatMap(({ also_send, refused, ...row }) => {
      const content = decrypted(row.content);
      // Written under another key ring: nobody here can read it.
      if (content === null) return [];
      const pictures: MessagePicture[] = JSON.parse(decrypted(row.pictures) ?? "[]");
      return {
        id: row.id,
        channel_slug: row.channel_slug,
        content,
        parent_id: row.parent_id,
        created_at: row.created_at,
        ...(also_send && { also_send: true as const }),
        ...(pictures.length > 0 && { pictures }),
        ...(refused && { refused: true as const }),
      };
    });
}

export const getUnsentMessages = (slug: string): UnsentMessage[] =>
  getOfflineQueue(slug).map(({ id, content, parent_id, created_at, also_send, pictures = [], refused = false }) => ({
    clientRequestId: id,
    content,
    parentId: parent_id,
    alsoSendToChannel: also_send === true,
    createdAt: new Date(created_at * 1000).toISOString(),
    pictures,
    refused,
  }));

/**
 * The pictures of a message are uploaded: from now on it is sent with what refers to them. Gives the text that holds; an
 * earlier upload's stays, since a message that may have been sent must never change.
 */
export function settlePictures(id: string, content: string): string {
  const db = getDb();
  const settled = "UPDATE offline_queue SET content = ?, pictures = NULL WHERE id = ? AND pictures IS NOT NULL";
  keepAnyway(() => db.prepare(settled).run(encrypted(content), id));
  const stored = db.prepare<[string], string>("SELECT content FROM offline_queue WHERE id = ?").pluck().get(id);
  return decrypted(stored ?? null) ?? content;
}

export function refuseOfflineMessage(id: string): void {
  keepAnyway(() => getDb().prepare("UPDATE offline_queue SET refused = 1 WHERE id = ?").run(id));
}

export function removeOfflineMessage(id: string): void {
  keepAnyway(() => getDb().prepare("DELETE FROM offline_queue WHERE id = ?").run(id));
}

export function clearOfflineQueue(slug?: string | null): void {
  if (slug) getDb().prepare("DELETE FROM offline_queue WHERE channel_slug = ?").run(slug);
  else getDb().prepare("DELETE FROM offline_queue").run();
}
