import type { KeptAnswer, KeptText } from "../../shared/bridge";
import { DRAFT_KEY_PREFIX, draftPictureName, isDraftPicture } from "../../shared/draft-names";
import { decrypted, encrypted, getDb } from "./local-store-database";
import { setAside } from "./local-store-locked-texts";
import { endDraftPicture, keepDraftPicture } from "./local-store-pictures";
import { isOnlyInMemory, keepAnyway } from "./local-store-room";
import { storedUserId } from "./local-store-user";

/**
 * What the pages keep for the signed-in user: drafts, pins, searches. Nobody else's can be read or changed. What the key
 * ring does not open now is null, and is added to what is written meanwhile at the first start at which it can be read.
 */
export function getKeptTexts(): KeptText[] {
  const user = storedUserId();
  const texts = getDb()
    .prepare<[string | null], { name: string; value: string }>("SELECT name, value FROM kept_texts WHERE user_id = ?")
    .all(user)
    .map(({ name, value }) => ({ name, value: decrypted(value) }));
  const locked = texts.filter(({ value }) => value === null);
  if (locked.length > 0) keepAnyway(() => setAside(getDb(), user, locked));
  return texts;
}

/** In bytes: years of drafts, and no disk that a broken page fills. */
const MOST_TEXTS = 64 * 1024 * 1024;

const keptBesides = (user: string, name: string): number =>
  getDb()
    .prepare<string[], number>(
      "SELECT coalesce(sum(octet_length(value)), 0) FROM kept_texts WHERE user_id = ? AND name <> ?",
    )
    .pluck()
    .get(user, name) ?? 0;

const TOO_MANY = { ok: false, error: "There are too many texts already" };

const kept = (): KeptAnswer => (isOnlyInMemory() ? { ok: true, onlyInMemory: true } : { ok: true });

/** Null forgets it. Says why it is not kept: a page may be late, and somebody else there by now. */
export function keepText(user: string, name: string, value: string | null): KeptAnswer {
  if (user !== storedUserId()) return { ok: false, error: "This user is not signed in" };
  if (isDraftPicture(name)) return keepDraftPicture(user, name, value) ? kept() : TOO_MANY;
  const stored = encrypted(value);
  if (stored === null) {
    keepAnyway(() => getDb().prepare("DELETE FROM kept_texts WHERE user_id = ? AND name = ?").run(user, name));
    return kept();
  }
  if (keptBesides(user, name) + stored.length > MOST_TEXTS) return TOO_MANY;
  keepAnyway(() =>
    getDb()
      .prepare("INSERT OR REPLACE INTO kept_texts (user_id, name, value) VALUES (?, ?, ?)")
      .run(user, name, stored),
  );
  return kept();
}

/** Forgets a draft that has become this message, with its pictures. One that says something else is the next one. */
export function endDraft(key: string, message: string, pictures = 0): void {
  for (let index = 0; index < pictures; index++) endDraftPicture(storedUserId(), draftPictureName(key, index));
  const place = [storedUserId(), DRAFT_KEY_PREFIX + key];
  const kept = getDb()
    .prepare<(string | null)[], string>("SELECT value FROM kept_texts WHERE user_id = ? AND name = ?")
    .pluck()
    .get(...place);
  if (kept === undefined || decrypted(kept)?.trim() !== message.trim()) return;
  getDb()
    .prepare("DELETE FROM kept_texts WHERE user_id = ? AND name = ?")
    .run(...place);
}
