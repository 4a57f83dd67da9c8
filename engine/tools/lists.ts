/*
 * Stores lists and their items and tells the channel of what happens to them. Lists are kept under
 * their channel's id and items under their list's id. A change and its message on the hub go into
 * the same store.write. Adding and changing an item both end in putItem, which also raises a
 * channel event and offers the change to the list's agent. The routes settle who may read or
 * change a list before they call in here.
 */
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { blankList, type Item, type List, templates } from "./list";
import { callListAgent } from "./list-agent";

/** Every page that shows the list draws all of it. */
const longestItem = 100_000;
/** In bytes, of all its items: whoever looks on loads them anew with each change. */
const longestList = 4 * 1024 * 1024;

/** A list as one record; its items are kept one by one, so that two people can change two of them at once. */
export class Lists {
  readonly lists: Records<List>;
  readonly items: Records<Item>;
  private readonly clear;

  constructor(private readonly engine: Engine) {
    const items = recordsOf<Item>(engine.store, "list_item");
    this.lists = recordsOf(engine.store, "list");
    this.items = items;
    // The generator yields between rounds, so a list with thousands of items is not emptied in one
    // go. It needs nothing but the list's id, as the list record is gone by the time it runs.
    this.clear = engine.chores.define("deleted_list", function* (id) {
      while (items.clear(id, 50)) yield;
    });
  }

  find(channelId: string, id: string): List | undefined {
    const list = this.lists.get(id);
    return list?.channelId === channelId ? list : undefined;
  }

  create(channelId: string, name: string, template: List["template"], by: string | null, id = newId("list")): List {
    const { columns, ...kind } = template ? templates[template] : blankList;
    const list: List = {
      id,
      channelId,
      name,
      description: null,
      template,
      triggerAgentId: null,
      ...kind,
      columns: columns.map(([title, type, options], index) => ({
        id: newId("col"),
        name: title,
        type,
        ...(options !== undefined && { options }),
        isPrimary: index === 0,
      })),
      views: [],
    };
    this.engine.store.write(() => {
      this.lists.putBounded(channelId, list);
      this.tell(list, "list_created", by);
    });
    return list;
  }

  /** What its items hold there. They may be thousands. */
  emptyColumn(list: List, columnId: string): void {
    // One statement covers all items without loading them, and an item without the column stays as
    // it is. The id is quoted in the path so that a character such as a dot is not read as a
    // further step. INDEXED BY makes SQLite fail if that index is missing instead of scanning the
    // table. No message is sent from here; the save next to it in the route does that.
    this.engine.store.run(
      "UPDATE records INDEXED BY records_by_scope SET data = json_remove(data, :path) WHERE kind = 'list_item' AND scope = :list",
      { path: `$.fieldValues.${JSON.stringify(columnId)}`, list: list.id },
    );
  }

  /**
   * The given list replaces the stored one whole, so it has to be built from a fresh read.
   */
  save(list: List, by: string | null): void {
    this.engine.store.write(() => {
      this.lists.putBounded(list.channelId, list);
      this.tell(list, "list_updated", by);
    });
  }

  remove(list: List, by: string): void {
    this.engine.store.write(() => {
      this.lists.remove(list.id);
      // Once the list record is gone, find no longer yields the list and the routes cannot reach
      // its items, so these can be cleared piece by piece afterwards.
      this.clear(list.id);
      this.tell(list, "list_deleted", by);
    });
  }

  addItem(list: List, fieldValues: Item["fieldValues"], by: string | null): Item {
    const item: Item = {
      id: newId("item"),
      fieldValues: {},
      completed: false,
      createdByType: by && this.engine.people.byId(by) ? "user" : "agent",
    };
    // The merged values also serve as the changes, so the agent hears of what was kept and not of
    // unknown or null columns that were dropped.
    const values = merge(list, {}, fieldValues);
    return this.putItem(list, { ...item, fieldValues: values }, "list_item_created", by, values);
  }

  /** Only the named columns change: somebody else may be changing another one. */
  changeItem(list: List, id: string, changes: Partial<Pick<Item, "fieldValues" | "completed">>, by: string): Item {
    const item = this.items.get(id, list.id);
    if (!item) throw notFound("item");
    const known = new Set(list.columns.map((column) => column.id));
    // Whoever writes into a column that somebody has just deleted has to hear of it.
    const isLost = ([id, value]: [string, unknown]) => value !== null && !known.has(id);
    // Null for an unknown column is let through, as there is nothing to lose in clearing it.
    if (Object.entries(changes.fieldValues ?? {}).some(isLost)) throw notFound("column");
    const fieldValues = merge(list, item.fieldValues, changes.fieldValues ?? {});
    // An explicit false unticks the item; only a missing value keeps the old state.
    const completed = changes.completed ?? item.completed;
    return this.putItem(list, { ...item, fieldValues, completed }, "list_item_updated", by, changes);
  }

  removeItem(list: List, id: string, by: string): void {
    const item = this.items.get(id, list.id);
    if (!item) throw notFound("item");
    this.engine.store.write(() => {
      this.items.remove(item.id);
      this.tell(list, "list_item_deleted", by);
    });
  }

  private putItem(list: List, item: Item, frame: string, by: string | null, changes: object): Item {
    // The length is that of the whole item as JSON, counted in characters. It is checked before
    // the write, so an item that is too long is neither stored nor announced.
    if (JSON.stringify(item).length > longestItem) throw new Refusal(413, "This is too long for an item of a list.");
    this.engine.store.write(() => {
      this.items.putBounded(list.id, item, longestList);
      this.tell(list, frame, by);
      this.tellOfChange(list, item, by);
      this.engine.store.along(() => callListAgent(this.engine, { list, item, changes, by }));
    });
    return item;
  }

  private tellOfChange(list: List, item: Item, by: string | null): void {
    const { channels, channelEvents, people } = this.engine;
    const channel = channels.byId(list.channelId);
    if (!channel) return;
    // Going through the list's columns gives the text their names and their order, and skips
    // values whose column is gone.
    const fields = list.columns.map(({ id, name }) => [name, item.fieldValues[id]] as const);
    // False and 0 are real values and stay in the text; only missing and empty ones are left out.
    const filled = fields.filter(([, value]) => value !== undefined && value !== "");
    const text = filled.map(([name, value]) => `${name}: ${typeof value === "string" ? value : JSON.stringify(value)}`);
    // For a list "Bugs" the text may read "Bugs", "Title: Crash" and "Status: New" on three lines.
    // Values that are not strings appear as JSON. The data beside it carries the item with its
    // column ids.
    channelEvents.tell(channel, {
      name: "on_record_change",
      id: newId("evt"),
      text: [list.name, ...text].join("\n"),
      by: by && people.byId(by) ? "user" : "agent",
      data: { list: { id: list.id, name: list.name }, item },
    });
  }

  /**
   * The message says which list changed and how, but carries no content, so a receiver has to load
   * the list or its items again. Without a known author userId is left out.
   */
  private tell(list: List, type: string, by: string | null): void {
    this.engine.hub.publish(list.channelId, { type, ...(by && { userId: by }), listId: list.id });
  }
}

/** Null clears a column; what names no column of the list is left out. */
function merge({ columns }: List, old: Item["fieldValues"], changes: Item["fieldValues"]): Item["fieldValues"] {
  const known = new Set(columns.map(({ id }) => id));
  // Starting from a copy of the old values keeps the columns that were not named and leaves the
  // old record untouched.
  const merged = new Map(Object.entries(old));
  for (const [id, value] of Object.entries(changes)) {
    // Null is tested first, so a leftover value of an unknown column can still be cleared. With
    // columns a and b, old values { a: 1, b: 2 } and changes { a: null, b: 3, x: 4 }, the result
    // is { b: 3 }.
    if (value === null) merged.delete(id);
    else if (known.has(id)) merged.set(id, value);
  }
  return Object.fromEntries(merged);
}
