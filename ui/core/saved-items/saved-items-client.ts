/*
 * Speaks with the engine about the user's saved items: list, create, change, delete and find.
 * Every request goes through `ask`, which turns failures into a `RequestError`, and every entry
 * through `parseSavedItem`. One unreadable entry in a list is only counted, whereas an unreadable
 * single answer fails.
 */
import { fetchWithTimeout, RequestError, recordOf, safePath, textOf } from "../session";
import {
  parseSavedItem,
  type SavedItem,
  type SavedItemKind,
  type SavedItemRef,
  type SavedItemStatus,
} from "./saved-item";

export const SAVED_ITEMS_PATH = "/api/me/saved-items";
export const SAVED_ITEM_NOTE_MAX = 1000;
export const SAVED_ITEMS_PAGE_SIZE = 50;
const LARGEST_PAGE = 100;

export interface SavedItemsQuery {
  status?: SavedItemStatus;
  limit?: number;
  cursor?: string | null;
}

export interface SavedItemsPage {
  items: SavedItem[];
  nextCursor: string | null;
  /** How many entries could not be read. */
  dropped: number;
}

/** The engine's answer, with the status that tells a new entry from a known one. */
async function ask(path: string, init: { method?: string; json?: object } = {}): Promise<[unknown, number]> {
  const { method, json } = init;
  const answer = await fetchWithTimeout(SAVED_ITEMS_PATH + path, {
    method,
    headers: json && { "Content-Type": "application/json" },
    body: json && JSON.stringify(json),
  });
  const { ok, status } = answer;
  // A body that is empty or not JSON becomes null, so the status still decides what happens.
  const body: unknown = await answer.json().catch(() => null);
  // What is gone already need not be removed again.
  if (ok || (status === 404 && method === "DELETE")) return [body, status];
  throw new RequestError(textOf(recordOf(body)["error"]) ?? `Request failed (${status})`, status, body);
}

/**
 * Ids may hold a slash: `saved/m1` has to become `/saved%2Fm1` to stay one part of the path.
 */
const pathOf = (id: string) => safePath`/${id}`;

function itemIn(body: unknown): SavedItem {
  const item = parseSavedItem(recordOf(body)["item"]);
  // The request itself succeeded; the 502 is set here, so that callers meet the same kind of error
  // as for a refusal.
  if (!item) throw new RequestError("Unreadable saved item response", 502);
  return item;
}

export async function listSavedItems(query: SavedItemsQuery = {}): Promise<SavedItemsPage> {
  const { status, limit = SAVED_ITEMS_PAGE_SIZE, cursor } = query;
  // The limit is held between 1 and 100: 0 asks for 1, 500 for 100, and none for 50.
  const wanted = new URLSearchParams({
    ...(status && { status }),
    limit: String(Math.min(Math.max(limit, 1), LARGEST_PAGE)),
    ...(cursor && { cursor }),
  });
  const [body] = await ask(`?${wanted}`);
  const { items, nextCursor } = recordOf(body);
  if (!Array.isArray(items)) throw new RequestError("Unreadable saved items response", 502);
  // Null becomes an empty list, which `flatMap` leaves out; the difference in length is then
  // `dropped`.
  const read = items.flatMap((entry) => parseSavedItem(entry) ?? []);
  return {
    items: read,
    nextCursor: (typeof nextCursor === "string" && nextCursor) || null,
    dropped: items.length - read.length,
  };
}

/** `created` is false when the thing was put aside before. */
export async function createSavedItem(
  kind: SavedItemKind,
  ref: SavedItemRef,
): Promise<{ item: SavedItem; created: boolean }> {
  const [body, status] = await ask("", { method: "POST", json: { kind, ref } });
  return { item: itemIn(body), created: status === 201 };
}

export interface SavedItemPatch {
  status?: SavedItemStatus;
  note?: string | null;
}

export async function updateSavedItem(id: string, { status, note }: SavedItemPatch): Promise<SavedItem> {
  // A note left undefined is not sent and so not part of the change, while null or only blanks
  // sends null. Trimming comes before cutting, so outer blanks use up none of the 1000 characters.
  const json = {
    ...(status && { status }),
    ...(note !== undefined && { note: note?.trim().slice(0, SAVED_ITEM_NOTE_MAX) || null }),
  };
  const [body] = await ask(pathOf(id), { method: "PATCH", json });
  return itemIn(body);
}

export async function deleteSavedItem(id: string): Promise<void> {
  await ask(pathOf(id), { method: "DELETE" });
}

/** Looks through the newest entries only, so that asking stays cheap. */
export async function findSavedItem(predicate: (item: SavedItem) => boolean, pages = 3): Promise<SavedItem | null> {
  let cursor: string | null = null;
  for (let page = 0; page < pages; page++) {
    const { items, nextCursor }: SavedItemsPage = await listSavedItems({ limit: LARGEST_PAGE, cursor });
    const found = items.find(predicate);
    if (found) return found;
    // The list has ended before the pages were used up.
    if (!nextCursor) return null;
    cursor = nextCursor;
  }
  return null;
}
