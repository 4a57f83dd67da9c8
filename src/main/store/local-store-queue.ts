import type { MessagePicture, UnsentMessage } from "../../shared/bridge";
import { threadDraftKey } from "../../shared/draft-names";
import { decrypted, encrypted, getDb } from "./local-store-database";
import { forgetLeftPictures, movePictures } from "./local-store-pictures";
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
  /** Why, as the engine said it. */
  refusal?: string;
  /** It was sent, and the engine has not said what became of it. */
  unanswered?: true;
  /** A deleted channel's slug may be given to another one; null when the channel was not known yet. */
  channel_id?: string | null;
}

type StoredRow = Omit<OfflineQueueRow, "also_send" | "pictures" | "refused" | "refusal" | "unanswered"> & {
  also_send: number;
  pictures: string | null;
  refused: number;
  refusal: string | null;
  unanswered: number;
};

export type QueueExtras = Pick<OfflineQueueRow, "also_send" | "pictures" | "channel_id">;

/**
 * A row belongs to the user who wrote it: the next one to sign in must never send it under their own name. To queue it
 * again is to try again what was refused.
 */
export function queueMessage(
  id: string,
  slug: string,
  content: string,
  parentId?: string | null,
  { also_send, pictures, channel_id = null }: QueueExtras = {},
): void {
  const row = [
    id,
    slug,
    encrypted(content),
    parentId || null,
    storedUserId(),
    also_send ? 1 : 0,
    pictures?.length ? encrypted(JSON.stringify(pictures)) : null,
    channel_id,
  ];
  // Together: a crash in between would leave the text in the box as well, to be sent once more.
  const keep = getDb().transaction(() => {
    const isKnown = getDb().prepare("SELECT 1 FROM offline_queue WHERE id = ?").get(id) !== undefined;
    getDb()
      .prepare(
        `INSERT INTO offline_queue (id, channel_slug, content, parent_id, user_id, also_send, pictures, channel_id)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET refused = 0, refusal = NULL, channel_id = excluded.channel_id`,
      )
      .run(...row);
    // What its author has begun since is another message.
    if (isKnown) return;
    movePictures(pictures ?? [], id);
    endDraft(parentId ? threadDraftKey(slug, parentId) : slug, content, pictures?.length);
  });
  keepAnyway(keep);
}

/** In the order of writing, which the clock need not have followed. `shown` come without their pictures. */
export function getOfflineQueue(slug?: string | null, shown: readonly string[] = []): OfflineQueueRow[] {
  return getDb()
    .prepare<{ slug: string | null; user: string | null; shown: string }, StoredRow>(
      `SELECT id, channel_slug, content, parent_id, created_at, also_send, refused, refusal, channel_id, unanswered,
         iif(id IN (SELECT value FROM json_each(@shown)), NULL, pictures) AS pictures
       FROM offline_queue
       WHERE (user_id IS NULL OR user_id = @user) AND (@slug IS NULL OR channel_slug = @slug)
       ORDER BY rowid`,
    )
    .all({ slug: slug || null, user: storedUserId(), shown: JSON.stringify(shown) })
    .flatMap(({ also_send, refused, unanswered, ...row }) => {
      const content = decrypted(row.content);
      // Written under another key ring: nobody here can read it.
      if (content === null) return [];
      const pictures: MessagePicture[] = JSON.parse(decrypted(row.pictures) ?? "[]");
      const refusal = decrypted(row.refusal);
      return {
        id: row.id,
        channel_slug: row.channel_slug,
        content,
        parent_id: row.parent_id,
        created_at: row.created_at,
        ...(row.channel_id && { channel_id: row.channel_id }),
        ...(also_send && { also_send: true as const }),
        ...(pictures.length > 0 && { pictures }),
        ...(refused && { refused: true as const }),
        ...(refusal && { refusal }),
        ...(unanswered && { unanswered: true as const }),
      };
    });
}

/** Of all channels in which something waits. */
export const slugsOfQueue = (): string[] =>
  getDb()
    .prepare<[string | null], string>(
      "SELECT DISTINCT channel_slug FROM offline_queue WHERE user_id IS NULL OR user_id = ?",
    )
    .pluck()
    .all(storedUserId());

/** False for what was written in a deleted channel whose slug another one has now. */
export const isMeantFor = (channelId: string, { channel_id }: OfflineQueueRow): boolean =>
  !channel_id || channel_id === channelId;

/** `channelId` is that of the channel which has the slug now, where one is known. */
export const getUnsentMessages = (slug: string, channelId?: string, shown?: readonly string[]): UnsentMessage[] =>
  getOfflineQueue(slug, shown).map((row) => ({
    clientRequestId: row.id,
    content: row.content,
    parentId: row.parent_id,
    alsoSendToChannel: row.also_send === true,
    createdAt: new Date(row.created_at * 1000).toISOString(),
    pictures: row.pictures ?? [],
    refused: row.refused === true,
    ...(row.refusal && { refusal: row.refusal }),
    ...(row.unanswered && { isUnanswered: true }),
    ...(channelId && !isMeantFor(channelId, row) && { isChannelGone: true }),
  }));

/** Pictures that the engine does not take wait for their author, as a message of their own. */
export interface RefusedPictures {
  id: string;
  pictures: MessagePicture[];
}

/**
 * The pictures of a message are uploaded: from now on it is sent with what refers to them. Gives the text that holds; an
 * earlier upload's stays, since a message that may have been sent must never change.
 */
export function settlePictures(id: string, content: string, refused: RefusedPictures | null): string {
  const db = getDb();
  const settle = db.transaction(() => {
    if (refused)
      db.prepare(
        `INSERT INTO offline_queue (id, channel_slug, content, parent_id, user_id, also_send, pictures, channel_id, refused)
         SELECT ?, channel_slug, ?, parent_id, user_id, also_send, ?, channel_id, 1 FROM offline_queue
         WHERE id = ? AND pictures IS NOT NULL`,
      ).run(refused.id, encrypted(""), encrypted(JSON.stringify(refused.pictures)), id);
    movePictures(refused?.pictures ?? [], refused?.id ?? id);
    db.prepare("UPDATE offline_queue SET content = ?, pictures = NULL WHERE id = ? AND pictures IS NOT NULL").run(
      encrypted(content),
      id,
    );
  });
  keepAnyway(settle);
  forgetLeftPictures();
  const stored = db.prepare<[string], string>("SELECT content FROM offline_queue WHERE id = ?").pluck().get(id);
  return decrypted(stored ?? null) ?? content;
}

/** From now on it waits for its author. */
export function holdOfflineMessage(id: string): void {
  keepAnyway(() => getDb().prepare("UPDATE offline_queue SET refused = 1 WHERE id = ?").run(id));
}

/** The same for one that the engine has certainly not taken. */
export function refuseOfflineMessage(id: string): void {
  keepAnyway(() => getDb().prepare("UPDATE offline_queue SET refused = 1, unanswered = 0 WHERE id = ?").run(id));
}

export function explainRefusal(id: string, text: string): void {
  keepAnyway(() => getDb().prepare("UPDATE offline_queue SET refusal = ? WHERE id = ?").run(encrypted(text), id));
}

export function noteSent(id: string): void {
  keepAnyway(() => getDb().prepare("UPDATE offline_queue SET unanswered = 1 WHERE id = ?").run(id));
}

export function removeOfflineMessage(id: string): void {
  keepAnyway(() => getDb().prepare("DELETE FROM offline_queue WHERE id = ?").run(id));
  forgetLeftPictures();
}

export function clearOfflineQueue(slug?: string | null): void {
  if (slug) getDb().prepare("DELETE FROM offline_queue WHERE channel_slug = ?").run(slug);
  else getDb().prepare("DELETE FROM offline_queue").run();
  forgetLeftPictures();
}
