/*
 * Registers the HTTP routes through which people read and change the lists of a channel, with
 * their columns, items, saved views and the agent that a change calls. A handler finds the channel
 * for the caller, then the list inside that channel, and leaves storing and telling others to
 * engine.lists. Reading goes through readableChannel, changing through joinedChannel. Columns and
 * views live inside the list record, so a change to one of them writes the whole list again, while
 * items are records of their own.
 */
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import { LONGEST_LIST_FILTER, MOST_LIST_FILTERS } from "../../src/shared/list-filter-limits";
import { joinedChannel, readableChannel } from "../channels/channel-access";
import { messageById } from "../channels/messages";
import type { Api, PersonCall } from "../core/api";
import { newId } from "../core/ids";
import { nameUpTo } from "../core/names";
import { makesOne } from "../core/once";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Column, List } from "./list";

const columnTypes = z.enum([
  ...(["text", "number", "date", "select", "multi_select", "user", "checkbox", "link", "rating", "ai"] as const),
]);
const name = nameUpTo(200);
/**
 * Null has a meaning as a whole cell: merge in lists.ts takes it as clearing the column. Inside a
 * small record it is kept as a plain value.
 */
const single = z.union([z.string(), z.number(), z.boolean(), z.null()]);
/**
 * What a column can hold: links and what an agent has written are small records. Those of many names take far longer to read
 * than their letters tell.
 */
const cell = z.union([
  single,
  z.array(z.union([z.string(), z.number()])),
  z.record(z.string().max(64), single).refine((held) => Object.keys(held).length <= 10),
]);
/**
 * Keys are column ids. Whether the list has such a column is settled later: addItem drops unknown
 * ones, while changeItem refuses them unless their value is null.
 */
const values = z.record(z.string().max(64), cell);

/** The options of a column arrive as a JSON text and are answered as they are. */
const options = z
  .string()
  .max(100_000)
  .transform((text, context): unknown => {
    try {
      return JSON.parse(text);
    } catch {
      // The added issue makes the parse fail like any other bad field, instead of letting a
      // SyntaxError out of the transform. The value returned after it is never used.
      context.addIssue("not valid JSON");
      return z.NEVER;
    }
  })
  .nullish();

/** Each reader's window draws all columns of a list, and a board a lane for each option. */
const most = { columns: 100, options: 200, views: 100 };

const columnId = z.string().max(64);
const filter = z.object({
  columnId,
  operator: z.string().max(64),
  value: z
    .unknown()
    .refine((value) => String(value ?? "").length <= LONGEST_LIST_FILTER)
    .optional(),
});

type ListCall = PersonCall<"/:slug/:list">;

export function registerLists(api: Api, engine: Engine): void {
  const { lists, store } = engine;

  // Columns and views can be large and have answers of their own, so they are taken off here. The
  // item count is not part of the record and is asked for anew with each answer.
  const shown = ({ channelId: _, columns: _columns, views: _views, ...list }: List) => ({
    ...list,
    itemCount: lists.items.count(list.id),
  });

  // A list of another channel gets the same answer as one that does not exist, because lists.find
  // compares the channel too.
  const find = (channelId: string, id: string): List => {
    const list = lists.find(channelId, id);
    if (!list) throw notFound("list");
    return list;
  };
  const readable = ({ person, params }: ListCall) => find(readableChannel(engine, person, params.slug).id, params.list);
  // Changes replace whole fields, so a caller passes the complete new array of columns or views.
  // Nothing is awaited between reading the list and this save; an await in between would let
  // another request's column or view be overwritten by the older copy.
  const save = ({ person }: ListCall, list: List, changes: Partial<List>) =>
    lists.save({ ...list, ...changes }, person.id);
  const changeable = ({ person, params }: ListCall) => find(joinedChannel(engine, person, params.slug).id, params.list);

  api.user("GET /api/channels/:slug/lists", ({ person, params }) => ({
    lists: lists.lists.list(readableChannel(engine, person, params.slug).id).map(shown),
  }));

  api.user(
    "POST /api/channels/:slug/lists",
    makesOne(engine.keys, ({ person, params, body }) => {
      const wanted = body({ name, template: z.enum(["todo", "bug_tracker", "sprint", "content"]).nullish() });
      const channel = joinedChannel(engine, person, params.slug);
      return { list: shown(lists.create(channel.id, wanted.name, wanted.template ?? null, person.id)) };
    }),
  );

  api.user("GET /api/channels/:slug/lists/:list", (call) => {
    const list = readable(call);
    return { list: shown(list), columns: list.columns };
  });

  api.user("DELETE /api/channels/:slug/lists/:list", (call) => {
    lists.remove(changeable(call), call.person.id);
    return {};
  });

  api.user("PUT /api/channels/:slug/lists/:list/trigger", (call) => {
    const { trigger_agent_id } = call.body({ trigger_agent_id: z.string().nullable() });
    // Null takes the agent off the list and needs no lookup. The check holds for this moment only:
    // callListAgent looks the agent up again at each change and does nothing if it is no longer
    // usable.
    if (trigger_agent_id && !engine.agents.findUsable(trigger_agent_id)) throw notFound("agent");
    save(call, changeable(call), { triggerAgentId: trigger_agent_id });
    return {};
  });

  api.user(
    "POST /api/channels/:slug/lists/:list/columns",
    makesOne(engine.keys, (call) => {
      const list = changeable(call);
      const wanted = call.body({ name, columnType: columnTypes, options });
      // With 99 columns one more still fits and makes 100; with 100 the next is refused.
      if (list.columns.length >= most.columns) throw new Refusal(400, `A list can have ${most.columns} columns.`);
      if (Array.isArray(wanted.options) && wanted.options.length > most.options)
        throw new Refusal(400, `A column can have ${most.options} options.`);
      const column: Column = {
        id: newId("col"),
        name: wanted.name,
        type: wanted.columnType,
        ...(wanted.options !== undefined && wanted.options !== null && { options: wanted.options }),
        isPrimary: false,
      };
      save(call, list, { columns: [...list.columns, column] });
      return { column };
    }),
  );

  const findColumn = ({ columns }: List, id: string): Column => {
    const column = columns.find((known) => known.id === id);
    if (!column) throw notFound("column");
    return column;
  };

  api.user("PUT /api/channels/:slug/lists/:list/columns/:id", (call) => {
    const list = changeable(call);
    // Only the name comes from the body. Id, type and options stay, so the values that items hold
    // under this id remain valid.
    const column = { ...findColumn(list, call.params.id), ...call.body({ name }) };
    save(call, list, { columns: list.columns.map((known) => (known.id === column.id ? column : known)) });
    return { column };
  });

  api.user("DELETE /api/channels/:slug/lists/:list/columns/:id", (call) => {
    const list = changeable(call);
    const { id, isPrimary } = findColumn(list, call.params.id);
    // Adding an item from a message puts its text into the primary column, and no route here can
    // mark another column as primary.
    if (isPrimary) throw new Refusal(400, "The first column holds the names and stays.");
    // The column and the values under it go in one write, so that items do not keep values for a
    // column the list no longer has.
    store.write(() => {
      save(call, list, { columns: list.columns.filter((known) => known.id !== id) });
      lists.emptyColumn(list, id);
    });
    return {};
  });

  api.user("GET /api/channels/:slug/lists/:list/items", (call) => ({ items: lists.items.list(readable(call).id) }));

  api.user(
    "POST /api/channels/:slug/lists/:list/items",
    makesOne(engine.keys, (call) => ({
      item: lists.addItem(changeable(call), call.body({ fieldValues: values }).fieldValues, call.person.id),
    })),
  );

  api.user(
    "POST /api/channels/:slug/lists/:list/items/from-message",
    makesOne(engine.keys, (call) => {
      const list = changeable(call);
      const { messageId, messageContent } = call.body({ messageId: z.string(), messageContent: z.string().max(500) });
      // A message that does not exist gives undefined here and is refused just like one from
      // another channel. The stored message serves for this check alone; the item's text is
      // messageContent.
      if (messageById(store, messageId)?.channel_id !== list.channelId) throw notFound("message");
      const primary = list.columns.find(({ isPrimary }) => isPrimary);
      return { item: lists.addItem(list, primary ? { [primary.id]: messageContent } : {}, call.person.id) };
    }),
  );

  api.user("PUT /api/channels/:slug/lists/:list/items/:id", (call) => {
    // The values the caller saw before editing are split off, so that changeItem, and through it
    // the list's agent, gets nothing but the real changes.
    const { before, ...changes } = call.body({
      fieldValues: values.optional(),
      completed: z.boolean().optional(),
      before: z.record(z.string(), z.unknown()).default({}),
    });
    const list = changeable(call);
    // This has to be read before changeItem runs, or the comparison below would see the caller's
    // own values. A missing item gives an empty record here and is refused by changeItem.
    const stored = lists.items.get(call.params.id, list.id)?.fieldValues ?? {};
    const item = lists.changeItem(list, call.params.id, changes, call.person.id);
    // Two people may write into one cell at the same moment. The last one hears what the other wrote.
    const isNews = ([id, known]: [string, unknown]) =>
      ![known, item.fieldValues[id]].some((value) => isDeepStrictEqual(value ?? null, stored[id] ?? null));
    // If the caller saw "A", the store held "B" and the caller wrote "C", the answer reports "B"
    // as overtaken. If the store held "A" or "C", there is nothing to tell. A column named in
    // before but left unchanged still equals its stored value and drops out as well.
    const overtaken = Object.entries(before).filter(isNews);
    return { item, overtaken: Object.fromEntries(overtaken.map(([id]) => [id, stored[id] ?? null])) };
  });

  api.user("DELETE /api/channels/:slug/lists/:list/items/:id", (call) => {
    lists.removeItem(changeable(call), call.params.id, call.person.id);
    return {};
  });

  api.user("GET /api/channels/:slug/lists/:list/views", (call) => ({ views: readable(call).views }));

  api.user(
    "POST /api/channels/:slug/lists/:list/views",
    makesOne(engine.keys, (call) => {
      const list = changeable(call);
      const direction = z.enum(["asc", "desc"]);
      const wanted = call.body({
        name,
        isDefault: z.boolean().default(false),
        layout: z.literal("table").default("table"),
        filters: z.array(filter).max(MOST_LIST_FILTERS).default([]),
        sortBy: z.array(z.object({ columnId, direction })).max(most.columns).default([]),
        groupBy: columnId.nullable().default(null),
        visibleColumns: z.array(columnId).max(most.columns).default([]),
      });
      if (list.views.length >= most.views) throw new Refusal(400, `A list can have ${most.views} saved views.`);
      const view = { id: newId("view"), ...wanted };
      // A new default view takes the flag from the others first; any other view leaves them as
      // they are.
      save(call, list, { views: [...(wanted.isDefault ? withoutDefault(list) : list.views), view] });
      return { view };
    }),
  );

  api.user("PUT /api/channels/:slug/lists/:list/views/:id", (call) => {
    const list = changeable(call);
    const { isDefault } = call.body({ isDefault: z.boolean() });
    // Without this check an unknown id with isDefault true would change no view but still take the
    // flag from the present default.
    if (!list.views.some(({ id }) => id === call.params.id)) throw notFound("view");
    // Switching the flag off touches the named view alone, so a list may end up with no default
    // view.
    const views = isDefault ? withoutDefault(list) : list.views;
    save(call, list, { views: views.map((view) => (view.id === call.params.id ? { ...view, isDefault } : view)) });
    return {};
  });

  api.user("DELETE /api/channels/:slug/lists/:list/views/:id", (call) => {
    const list = changeable(call);
    const views = list.views.filter(({ id }) => id !== call.params.id);
    // An equal length means that the filter found no view with this id.
    if (views.length === list.views.length) throw notFound("view");
    save(call, list, { views });
    return {};
  });
}

/** Only one view may be the default one. */
const withoutDefault = ({ views }: List) => views.map((view) => ({ ...view, isDefault: false }));
