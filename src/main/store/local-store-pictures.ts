import type { MessagePicture } from "../../shared/bridge";
import { bestEffort } from "../best-effort";
import { decrypted, encrypted, getDb } from "./local-store-database";
import { keepAnyway } from "./local-store-room";
import { storedUserId } from "./local-store-user";

/** What a waiting message has in place of a picture's content. */
const REFERENCE = "kept-picture:";

const numberIn = (content: string): number | null =>
  content.startsWith(REFERENCE) ? Number(content.slice(REFERENCE.length)) : null;

const numberOfDraft = (name: string): number | undefined =>
  getDb()
    .prepare<(string | null)[], number>("SELECT picture FROM picture_places WHERE user_id = ? AND draft = ?")
    .pluck()
    .get(storedUserId(), name);

function read(picture: number | null | undefined): string | null {
  const kept = getDb()
    .prepare<unknown[], string>(
      "SELECT value FROM picture_contents JOIN picture_places USING (picture) WHERE picture = ? AND user_id = ?",
    )
    .pluck()
    .get(picture, storedUserId());
  return decrypted(kept ?? null);
}

/** Asked for when its draft is opened: every page would begin later with all of them. */
export const getDraftPicture = (name: string): string | null => read(numberOfDraft(name));

/** In bytes: some dozen large ones. They have a room of their own: none may take the place of what somebody writes. */
const MOST_PICTURES = 128 * 1024 * 1024;

const bytesOfOthers = (user: string, name: string): number =>
  getDb()
    .prepare<string[], number>(
      `SELECT coalesce(sum(octet_length(value)), 0) FROM picture_contents JOIN picture_places USING (picture)
       WHERE user_id = ? AND draft <> ?`,
    )
    .pluck()
    .get(user, name) ?? 0;

export function endDraftPicture(user: string | null, name: string): void {
  getDb().prepare("DELETE FROM picture_places WHERE user_id = ? AND draft = ?").run(user, name);
}

/** Null forgets it. False when there are too many already. */
export function keepDraftPicture(user: string, name: string, value: string | null): boolean {
  const stored = encrypted(value);
  if (stored && bytesOfOthers(user, name) + stored.length > MOST_PICTURES) return false;
  const keep = getDb().transaction(() => {
    endDraftPicture(user, name);
    if (stored === null) return;
    // No number comes again: a message that waits for a lost picture would go out with somebody's next one.
    const { lastInsertRowid } = getDb()
      .prepare("INSERT INTO picture_contents (picture, value) VALUES (random() >> 11, ?)")
      .run(stored);
    getDb()
      .prepare("INSERT INTO picture_places (picture, user_id, draft) VALUES (?, ?, ?)")
      .run(lastInsertRowid, user, name);
  });
  keepAnyway(keep);
  forgetLeftPictures();
  return true;
}

/** A picture that the page has only named, as a message can have it; null when the host doesn't have it. */
export function pictureOfDraft(picture: MessagePicture): MessagePicture | null {
  const kept = numberOfDraft(picture.content);
  return kept === undefined ? null : { ...picture, content: REFERENCE + kept };
}

/** From now on they wait with this message of the same user's. */
export function movePictures(pictures: readonly MessagePicture[], message: string): void {
  const move = getDb().prepare(
    `UPDATE picture_places SET draft = NULL, message = @message
     WHERE picture = @picture AND user_id = (SELECT user_id FROM offline_queue WHERE id = @message)`,
  );
  for (const { content } of pictures) move.run({ message, picture: numberIn(content) });
}

/** With its content as a data URL; null when that can't be read. */
export function wholePicture(picture: MessagePicture): MessagePicture | null {
  const number = numberIn(picture.content);
  if (number === null) return picture;
  const kept = read(number);
  return kept === null ? null : { ...picture, content: String(JSON.parse(kept).preview) };
}

let isForgetting = false;

/** What no draft and no message has any more, one after the other: the file is overwritten where each was. */
export function forgetLeftPictures(): void {
  if (isForgetting) return;
  isForgetting = true;
  setTimeout(() => {
    isForgetting = false;
    // What can't be deleted now goes with the next one.
    bestEffort(() => keepAnyway(forgetOne) && forgetLeftPictures());
  }).unref();
}

function forgetOne(): boolean {
  getDb().exec(
    `DELETE FROM picture_places WHERE message IS NOT NULL
       AND message NOT IN (SELECT id FROM offline_queue WHERE pictures IS NOT NULL)`,
  );
  const left = "SELECT picture FROM picture_contents WHERE picture NOT IN (SELECT picture FROM picture_places) LIMIT 1";
  return getDb().prepare(`DELETE FROM picture_contents WHERE picture = (${left})`).run().changes > 0;
}
