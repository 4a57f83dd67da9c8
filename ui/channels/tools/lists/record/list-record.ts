import { plainText } from "@core";
import { LONGEST_LIST_FILTER, MOST_LIST_FILTERS } from "@shared/list-filter-limits";
import { z } from "zod";

/** The column types with their names, in the order in which they are offered. */
export const LIST_COLUMN_TYPES = [
  { value: "text", label: "Text" },
  { value: "number", label: "Number" },
  { value: "date", label: "Date" },
  { value: "select", label: "Select" },
  { value: "multi_select", label: "Multi Select" },
  { value: "user", label: "User" },
  { value: "checkbox", label: "Checkbox" },
  { value: "link", label: "Link" },
  { value: "rating", label: "Rating" },
  { value: "ai", label: "AI" },
] as const;

/** What a new list can begin as. The engine makes the columns. */
export const LIST_TEMPLATES = [
  { key: "todo", name: "To-Do", icon: "✅", description: "Track tasks with assignees and due dates" },
  { key: "bug_tracker", name: "Bug Tracker", icon: "🐛", description: "Track bugs with status and priority" },
  { key: "sprint", name: "Sprint Board", icon: "🏃", description: "Agile sprint tracking with points" },
  { key: "content", name: "Content Calendar", icon: "📅", description: "Plan content across platforms" },
] as const;

const channelList = z.object({
  id: z.string(),
  name: z.string(),
  description: z.string().nullish().catch(null),
  icon: z.string().catch(""),
  template: z.string().nullish().catch(null),
  itemCount: z.number().catch(0),
  defaultView: z.string().nullish().catch(null),
  todoMode: z.boolean().catch(false),
  triggerAgentId: z.string().nullish().catch(null),
});

const listColumn = z.object({
  id: z.string(),
  name: z.string(),
  /** A type of a newer engine is shown as text. */
  type: z.string(),
  options: z.unknown().optional(),
  isPrimary: z.boolean().catch(false),
  width: z.number().positive().optional().catch(undefined),
});

const listFilter = z.object({
  columnId: z.string(),
  operator: z.string(),
  value: z
    .unknown()
    .optional()
    .transform((value) => plainText(value).slice(0, LONGEST_LIST_FILTER)),
});
const listFilters = z
  .array(listFilter)
  .catch([])
  .transform((filters) => filters.slice(0, MOST_LIST_FILTERS));

const listView = z.object({
  id: z.string(),
  name: z.string(),
  isDefault: z.boolean().catch(false),
  filters: listFilters,
  sortBy: z.array(z.object({ columnId: z.string(), direction: z.enum(["asc", "desc"]) })).catch([]),
  groupBy: z.string().nullish().catch(null),
  visibleColumns: z.array(z.string()).catch([]),
});

/** A small shared table of a channel. */
export type ChannelList = z.infer<typeof channelList>;
export type ListColumn = z.infer<typeof listColumn>;
/** A saved arrangement of the table. */
export type ListView = z.infer<typeof listView>;
export type ListFilter = z.infer<typeof listFilter>;

export interface ListSortLevel {
  columnId: string;
  dir: "asc" | "desc";
}

export interface ListDetail {
  list: ChannelList;
  /** In display order. */
  columns: ListColumn[];
}

export interface ListItem {
  id: string;
  /** By column. What a value is depends on the column's type. */
  fieldValues: Readonly<Record<string, unknown>>;
  completed: boolean;
  createdByType: string;
}

/** One that cannot be read must not hide the others. */
const readable = <T>(record: z.ZodType<T>, name: string) => {
  const list = z.object({ [name]: z.array(z.unknown()).default([]) });
  return (answer: unknown): T[] =>
    (list.parse(answer)[name] ?? []).flatMap((entry) => {
      const parsed = record.safeParse(entry);
      return parsed.success ? [parsed.data] : [];
    });
};

export const parseLists = readable(channelList, "lists");
export const parseViews = readable(listView, "views");
const parseColumns = readable(listColumn, "columns");

export const parseDetail = (answer: unknown): ListDetail => ({
  list: z.object({ list: channelList }).parse(answer).list,
  columns: parseColumns(answer),
});
export const parseColumn = (answer: unknown): ListColumn => z.object({ column: listColumn }).parse(answer).column;
export const parseView = (answer: unknown): ListView => z.object({ view: listView }).parse(answer).view;

export const parseFilters = (stored: unknown): ListFilter[] => listFilters.parse(stored);

/** With a record that was made or changed just now. A load may have brought it before the answer did. */
export const withRecord = <T extends { id: string }>(known: readonly T[], record: T): T[] =>
  known.some(({ id }) => id === record.id)
    ? known.map((one) => (one.id === record.id ? record : one))
    : [...known, record];
