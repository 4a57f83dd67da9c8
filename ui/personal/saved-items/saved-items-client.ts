/*
 * Lists, creates, changes, deletes and searches the user's saved items over HTTP. Each request
 * passes through ask, which adds the headers and throws a SavedItemsError for a refused status, so
 * its callers only handle accepted answers. A single item that cannot be read is an error, while a
 * list leaves such entries out and counts them.
 */
import { fetchWithTimeout, type RequestOptions, recordOf, userHeaders } from "@core";
import { bodyOf, refusalOf, StatusError } from "../frame/status-error";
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

export class SavedItemsError extends StatusError {
  override name = "SavedItemsError";
}

export interface SavedItemsOptions {
  /** In place of the pages' own request function. */
  fetch?: (path: string, options?: RequestOptions) => Promise<Response>;
}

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

async function ask(path: string, init: RequestOptions & { json?: object }, options: SavedItemsOptions) {
  // The json is taken out so that it reaches the request only as a body. Headers are set after the
  // rest, so headers given in init would be replaced.
  const { json, ...rest } = init;
  const send = options.fetch ?? fetchWithTimeout;
  const answer = await send(SAVED_ITEMS_PATH + path, {
    ...rest,
    headers: { ...userHeaders(), ...(json && { "Content-Type": "application/json" }) },
    ...(json && { body: JSON.stringify(json) }),
  });
  // What is gone already need not be removed again.
  if (answer.ok || (answer.status === 404 && init.method === "DELETE")) return answer;
  // The refusal's own words come first; the status fills in when there are none.
  throw new SavedItemsError(refusalOf(await bodyOf(answer)) || `Request failed (${answer.status})`, answer.status);
}

/**
 * A slash in an id would otherwise add a path segment: "a/b" becomes "/a%2Fb".
 */
const pathOf = (id: string) => `/${encodeURIComponent(id)}`;

async function itemIn(answer: Response): Promise<SavedItem> {
  const item = parseSavedItem(recordOf(await bodyOf(answer))["item"]);
  // The answer had an accepted status, so the 502 is set here to report its unreadable body.
  if (!item) throw new SavedItemsError("Unreadable saved item response", 502);
  return item;
}

export async function listSavedItems(
  { status, limit = SAVED_ITEMS_PAGE_SIZE, cursor }: SavedItemsQuery = {},
  options: SavedItemsOptions = {},
): Promise<SavedItemsPage> {
  // The limit is held between 1 and 100: 0 becomes 1 and 500 becomes 100. An empty status or
  // cursor is left out of the query.
  const wanted = new URLSearchParams({
    ...(status && { status }),
    limit: String(Math.min(Math.max(limit, 1), LARGEST_PAGE)),
    ...(cursor && { cursor }),
  });
  const { items, nextCursor } = recordOf(await bodyOf(await ask(`?${wanted}`, {}, options)));
  if (!Array.isArray(items)) throw new SavedItemsError("Unreadable saved items response", 502);
  // An unreadable entry turns into an empty list, which flatMap drops. Of 50 entries with 2
  // unreadable, 48 are returned and dropped is 2.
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
  options: SavedItemsOptions = {},
): Promise<{ item: SavedItem; created: boolean }> {
  const answer = await ask("", { method: "POST", json: { kind, ref } }, options);
  return { item: await itemIn(answer), created: answer.status === 201 };
}

export interface SavedItemPatch {
  status?: SavedItemStatus;
  note?: string | null;
}

export async function updateSavedItem(
  id: string,
  { status, note }: SavedItemPatch,
  options: SavedItemsOptions = {},
): Promise<SavedItem> {
  // An undefined note is left out of the body, while null or a blank one is sent as null. Trimming
  // comes before the cut, so outer spaces don't use up the 1000 characters.
  const json = {
    ...(status && { status }),
    ...(note !== undefined && { note: note?.trim().slice(0, SAVED_ITEM_NOTE_MAX) || null }),
  };
  return itemIn(await ask(pathOf(id), { method: "PATCH", json }, options));
}

export async function deleteSavedItem(id: string, options: SavedItemsOptions = {}): Promise<void> {
  await ask(pathOf(id), { method: "DELETE" }, options);
}

/** Looks through the newest entries only, so that asking stays cheap. */
export async function findSavedItem(
  predicate: (item: SavedItem) => boolean,
  options: SavedItemsOptions = {},
  pages = 3,
): Promise<SavedItem | null> {
  let cursor: string | null = null;
  for (let page = 0; page < pages; page++) {
    const { items, nextCursor }: SavedItemsPage = await listSavedItems({ limit: LARGEST_PAGE, cursor }, options);
    const found = items.find(predicate);
    if (found) return found;
    if (!nextCursor) return null;
    cursor = nextCursor;
  }
  // Null can also mean that the item lies further back: with the default 3 pages of 100, after the
  // first 300 entries.
  return null;
}
