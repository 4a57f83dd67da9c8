import { recordOf, requestJson, safePath, sharedQuery } from "@core";
import {
  type ChannelList,
  type ListColumn,
  type ListDetail,
  type ListItem,
  type ListView,
  parseColumn,
  parseDetail,
  parseLists,
  parseView,
  parseViews,
} from "./list-record";

/** One list, wherever it is shown. */
export interface ListPlace {
  channelSlug: string;
  listId: string;
}

const listsPath = (slug: string) => safePath`/api/channels/${slug}/lists`;
const listPath = ({ channelSlug, listId }: ListPlace, ...rest: string[]) =>
  [listsPath(channelSlug), ...[listId, ...rest].map(encodeURIComponent)].join("/");

/** The lists of a channel. */
export const CHANNEL_LISTS = sharedQuery(
  "channel lists",
  (slug: string, signal): Promise<ChannelList[]> =>
    requestJson(listsPath(slug), {
      signal,
      failure: "The lists of this channel could not be loaded.",
      parse: parseLists,
    }),
);

/** What opens a list and shows it are two, a moment apart. */
const OPENING_MS = 500;

export const LIST_DETAIL = sharedQuery(
  "channel list",
  (place: ListPlace, signal): Promise<ListDetail> => requestJson(listPath(place), { signal, parse: parseDetail }),
  { freshMs: OPENING_MS },
);

export const LIST_VIEWS = sharedQuery(
  "channel list's views",
  (place: ListPlace, signal): Promise<ListView[]> =>
    requestJson(listPath(place, "views"), { signal, parse: parseViews }),
);

/** By hand: a list may have ten thousand items, and each change of one asks for all of them. */
function parseItems(answer: unknown): ListItem[] {
  const { items } = recordOf(answer);
  if (items === undefined) return [];
  if (!Array.isArray(items)) throw new Error("no items");
  return items.flatMap((entry: unknown) => {
    const { id, fieldValues, completed, createdByType } = recordOf(entry);
    return typeof id === "string"
      ? [
          {
            id,
            fieldValues: recordOf(fieldValues),
            completed: completed === true,
            createdByType: String(createdByType),
          },
        ]
      : [];
  });
}

export const loadItems = (place: ListPlace, signal: AbortSignal): Promise<ListItem[]> =>
  requestJson(listPath(place, "items"), { signal, parse: parseItems });

/** Where there is little room for words. */
const unanswered = "Network error";

export const createList = (slug: string, name: string, template: string | null): Promise<unknown> =>
  requestJson(listsPath(slug), {
    method: "POST",
    makesOne: true,
    json: { name, template },
    otherwise: "Failed to create list",
    unanswered,
  });

export const deleteList = (place: ListPlace): Promise<unknown> => requestJson(listPath(place), { method: "DELETE" });

export const setListTrigger = (place: ListPlace, agentId: string | null): Promise<unknown> =>
  requestJson(listPath(place, "trigger"), {
    method: "PUT",
    json: { trigger_agent_id: agentId },
    refusal: (status) => `Failed (${status})`,
    unanswered,
  });

/** The options of a column travel as a text of their own. */
export const addColumn = (place: ListPlace, name: string, columnType: string, options?: unknown): Promise<ListColumn> =>
  requestJson(listPath(place, "columns"), {
    method: "POST",
    makesOne: true,
    json: { name, columnType, ...(options !== undefined && { options: JSON.stringify(options) }) },
    parse: parseColumn,
  });

export const renameColumn = (place: ListPlace, columnId: string, name: string): Promise<ListColumn> =>
  requestJson(listPath(place, "columns", columnId), { method: "PUT", json: { name }, parse: parseColumn });

export const deleteColumn = (place: ListPlace, columnId: string): Promise<unknown> =>
  requestJson(listPath(place, "columns", columnId), { method: "DELETE" });

/** Answers with what was made, where the engine tells it. */
export const addItem = (place: ListPlace, fieldValues: ListItem["fieldValues"]): Promise<ListItem | undefined> =>
  requestJson(listPath(place, "items"), {
    method: "POST",
    makesOne: true,
    json: { fieldValues },
    parse: (answer) => parseItems({ items: [recordOf(answer)["item"]] })[0],
  });

export const addItemFromMessage = (place: ListPlace, messageId: string, messageContent: string): Promise<unknown> =>
  requestJson(listPath(place, "items", "from-message"), {
    method: "POST",
    makesOne: true,
    json: { messageId, messageContent },
    otherwise: "Failed to save",
    unanswered,
  });

/** What a change of an item sends: one column with what was known to stand there, or the check mark. */
export type ItemChange =
  { fieldValues: Record<string, unknown>; before?: Record<string, unknown> } | { completed: boolean };

/** More than this the browser sends only while the page is there. */
const OUTLIVES_PAGE_CHARS = 20_000;

/** Answers, by column, what somebody else had written there at the same time. An engine may not tell. */
export const changeItem = (place: ListPlace, itemId: string, change: ItemChange): Promise<Record<string, unknown>> =>
  requestJson(listPath(place, "items", itemId), {
    method: "PUT",
    json: change,
    keepalive: JSON.stringify(change).length < OUTLIVES_PAGE_CHARS,
    parse: (answer) => recordOf(recordOf(answer)["overtaken"]),
  });

export const deleteItem = (place: ListPlace, itemId: string): Promise<unknown> =>
  requestJson(listPath(place, "items", itemId), { method: "DELETE" });

export const saveView = (place: ListPlace, view: Omit<ListView, "id">): Promise<ListView> =>
  requestJson(listPath(place, "views"), {
    method: "POST",
    makesOne: true,
    json: { layout: "table", ...view },
    parse: parseView,
  });

export const setDefaultView = (place: ListPlace, viewId: string): Promise<unknown> =>
  requestJson(listPath(place, "views", viewId), { method: "PUT", json: { isDefault: true } });

export const deleteView = (place: ListPlace, viewId: string): Promise<unknown> =>
  requestJson(listPath(place, "views", viewId), { method: "DELETE" });
