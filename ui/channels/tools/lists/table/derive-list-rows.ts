/*
 * Turns the stored items of a list into what the table shows: they are filtered, then sorted, then
 * grouped, each step working on the result of the one before. deriveListRows runs the chain and
 * leaves the arrays it is given untouched. For an "ai" column the filters, sort keys and group
 * labels all reduce the stored value to its text first and only then ask whether it is empty.
 * Nothing is kept from one call to the next.
 */
import { compareTexts, compareTextsExactly, plainText, recordOf } from "@core";
import type { ChannelMember } from "../../../record";
import {
  aiCellText,
  isEmptyCellValue,
  type ListColumn,
  type ListFilter,
  type ListItem,
  type ListSortLevel,
  linkLabel,
  memberName,
} from "../record";

/** What a filter can ask, in the order in which it is offered. */
export const LIST_FILTER_OPERATORS = [
  { value: "contains", label: "contains", takesValue: true },
  { value: "eq", label: "=", takesValue: true },
  { value: "neq", label: "≠", takesValue: true },
  { value: "gt", label: ">", takesValue: true },
  { value: "lt", label: "<", takesValue: true },
  { value: "gte", label: "≥", takesValue: true },
  { value: "lte", label: "≤", takesValue: true },
  { value: "is_empty", label: "is empty", takesValue: false },
  { value: "is_not_empty", label: "is not empty", takesValue: false },
] as const;

/** The group of the items without a value. */
export const EMPTY_GROUP_LABEL = "(empty)";

export interface ListGroup {
  label: string;
  items: ListItem[];
}

type Members = readonly ChannelMember[];

const isNumeric = ({ type }: ListColumn) => type === "number" || type === "rating";
const isLinkRecord = (value: unknown) => typeof value === "object" && value !== null && !Array.isArray(value);
/**
 * Joins label and address so that a filter or a sort sees both. The trim drops the joining space
 * when one side is empty text.
 */
const linkWords = (value: unknown) => {
  const { label, url } = recordOf(value);
  return `${plainText(label)} ${plainText(url)}`.trim();
};

/**
 * Text that is no number gives NaN, which would make a comparison meaningless, so it counts as 0:
 * "abc" becomes 0, "2.5" stays 2.5.
 */
const numberOrZero = (value: unknown) => Number(plainText(value)) || 0;
/** A date alone is midnight UTC. */
const timeOrZero = (value: unknown) => Date.parse(plainText(value)) || 0;

/** The text that a filter compares, in lower case. */
export function cellFilterText(value: unknown, column: ListColumn | undefined, members: Members): string {
  let text = plainText(value);
  // A user cell is compared by the member's name, not by the stored value. An empty one skips the
  // lookup.
  if (column?.type === "ai") text = aiCellText(value);
  else if (column?.type === "user" && !isEmptyCellValue(value)) text = memberName(members, value);
  else if (column?.type === "link" && isLinkRecord(value)) text = linkWords(value);
  return text.toLowerCase();
}

/**
 * Each takes cell minus filter value and looks only at the sign: cell 5 against filter 3 gives 2,
 * so gt and gte hold while lt and lte fail.
 */
const comparisons: Readonly<Record<string, (difference: number) => boolean>> = {
  gt: (difference) => difference > 0,
  lt: (difference) => difference < 0,
  gte: (difference) => difference >= 0,
  lte: (difference) => difference <= 0,
};

/**
 * Both sides must already be in lower case. "contains" looks inside each choice, "eq" wants a
 * whole one: with "red" and "dark blue" chosen, "blue" passes the first and fails the second.
 * Operators other than these and "neq" let the item pass.
 */
function matchesChoices(chosen: readonly string[], operator: string, needle: string): boolean {
  if (operator === "contains") return chosen.some((value) => value.includes(needle));
  if (operator === "eq") return chosen.includes(needle);
  return operator !== "neq" || !chosen.includes(needle);
}

/** Whether a value passes a filter. Its text is made once, however many filters look at it: a long one takes a while. */
function filtersOf(stored: unknown, column: ListColumn | undefined, members: Members): (filter: ListFilter) => boolean {
  const value = column?.type === "ai" ? aiCellText(stored) : stored;
  const isEmpty = isEmptyCellValue(value);
  const asNumbers = column !== undefined && isNumeric(column);
  const choices =
    column?.type === "multi_select" && Array.isArray(value)
      ? value.map((choice) => plainText(choice).toLowerCase())
      : null;
  // Undefined means not made yet. An empty text is kept too, since ??= replaces only null and
  // undefined.
  let known: string | undefined;
  const text = () => {
    known ??= cellFilterText(value, column, members);
    return known;
  };

  return ({ operator, value: typed }) => {
    // These two come before the needle is looked at: they take no value, and a blank needle would
    // let everything pass.
    if (operator === "is_empty") return isEmpty;
    if (operator === "is_not_empty") return !isEmpty;
    const needle = typed.trim().toLowerCase();
    // A filter whose value is still blank hides nothing.
    if (!needle) return true;
    if (choices) return matchesChoices(choices, operator, needle);

    // Numbers are equal by value, so a typed "5.0" finds 5. Typed text that is no number becomes
    // NaN, which equals nothing: "eq" then rejects the cell and "neq" accepts it.
    const isEqual = () => (asNumbers ? Number(plainText(value)) === Number(needle) : text() === needle);
    // Must stand before the next line: an empty cell differs from whatever was typed, but fails
    // every comparison that follows.
    if (operator === "neq") return isEmpty || !isEqual();
    if (isEmpty) return false;
    if (operator === "eq") return isEqual();
    if (operator === "contains") return text().includes(needle);
    const compares = comparisons[operator];
    if (!compares) return true;
    if (asNumbers) return compares(numberOrZero(value) - numberOrZero(needle));
    // Uses the typed text before lower-casing, because the standard date format writes its T and Z
    // as capitals.
    if (column?.type === "date") return compares(timeOrZero(value) - timeOrZero(typed.trim()));
    return compares(compareTexts(text(), needle));
  };
}

export const matchesFilter = (
  stored: unknown,
  filter: ListFilter,
  column: ListColumn | undefined,
  members: Members,
): boolean => filtersOf(stored, column, members)(filter);

/** What an item is sorted by; null without a value. */
function sortKey(stored: unknown, column: ListColumn): string | number | null {
  const value = column.type === "ai" ? aiCellText(stored) : stored;
  if (isEmptyCellValue(value)) return null;
  if (isNumeric(column)) return numberOrZero(value);
  if (column.type === "date") return timeOrZero(value);
  if (column.type === "checkbox") return value ? 1 : 0;
  return column.type === "link" && isLinkRecord(value) ? linkWords(value) : plainText(value);
}

type SortKey = ReturnType<typeof sortKey>;

/** Those without a value come last, whichever way the others run. */
function compareKeys(one: SortKey, other: SortKey, dir: ListSortLevel["dir"]): number {
  // Returns before the direction is applied, so "desc" cannot turn it round. A lone null on the
  // left gives 1 - 0 = 1 and goes behind; two nulls give 0 and leave the decision to the next
  // level.
  if (one === null || other === null) return Number(one === null) - Number(other === null);
  const order =
    typeof one === "number" && typeof other === "number" ? one - other : compareTexts(String(one), String(other));
  return dir === "desc" ? -order : order;
}

export const compareItemsByColumn = (
  one: ListItem,
  other: ListItem,
  column: ListColumn,
  dir: ListSortLevel["dir"],
): number =>
  compareKeys(sortKey(one.fieldValues[column.id], column), sortKey(other.fieldValues[column.id], column), dir);

/** The name of the group that a value belongs to. */
export function cellGroupLabel(stored: unknown, column: ListColumn, members: Members): string {
  const value = column.type === "ai" ? aiCellText(stored) : stored;
  if (isEmptyCellValue(value)) return EMPTY_GROUP_LABEL;
  if (column.type === "checkbox") return value ? "Checked" : "Unchecked";
  if (column.type === "user") return memberName(members, value);
  // A link without a label to show joins the items that have no value.
  if (column.type === "link") return linkLabel(value) || EMPTY_GROUP_LABEL;
  return plainText(value);
}

/**
 * Levels whose column is not found are dropped. With none left the items keep their order, in a
 * new array.
 */
function sorted(items: readonly ListItem[], levels: readonly ListSortLevel[], columnOf: ColumnOf): ListItem[] {
  const known = levels.flatMap(({ columnId, dir }, index) => {
    const column = columnOf(columnId);
    // One that comes again decides nothing more.
    const isFirst = levels.findIndex((level) => level.columnId === columnId) === index;
    return column && isFirst ? [{ column, dir }] : [];
  });
  if (known.length === 0) return [...items];
  // Each key is made once, not with each comparison.
  const keyed = items.map((item) => ({
    item,
    keys: known.map(({ column }) => sortKey(item.fieldValues[column.id], column)),
  }));
  keyed.sort((one, other) => {
    for (const [level, { dir }] of known.entries()) {
      const order = compareKeys(one.keys[level] ?? null, other.keys[level] ?? null, dir);
      // Zero, also the -0 of a reversed tie, is falsy and passes on to the next level.
      if (order) return order;
    }
    // The sort is stable, so items equal on all levels keep the order they came in.
    return 0;
  });
  return keyed.map(({ item }) => item);
}

/**
 * Groups are keyed by label, so different values with the same label, such as two members of one
 * name, share a group. Within a group the items keep their sorted order.
 */
function grouped(items: readonly ListItem[], column: ListColumn, members: Members): ListGroup[] {
  const groups = new Map<string, ListGroup>();
  for (const item of items) {
    const label = cellGroupLabel(item.fieldValues[column.id], column, members);
    const group = groups.get(label);
    if (group) group.items.push(item);
    else groups.set(label, { label, items: [item] });
  }
  // Gives 1 for the empty group and 0 for the others, so the subtraction below puts it last before
  // labels are compared.
  const isLast = ({ label }: ListGroup) => Number(label === EMPTY_GROUP_LABEL);
  // Labels of numeric columns are compared as numbers, which puts 2 before 10. The direction of
  // the sort levels plays no part here.
  const order = (one: ListGroup, other: ListGroup) =>
    isNumeric(column)
      ? numberOrZero(one.label) - numberOrZero(other.label)
      : compareTextsExactly(one.label, other.label);
  return [...groups.values()].sort((one, other) => isLast(one) - isLast(other) || order(one, other));
}

type ColumnOf = (id: string) => ListColumn | undefined;

export interface ListRows {
  /** In the order in which they are shown. */
  items: ListItem[];
  /** Absent where nothing groups them. */
  groups?: ListGroup[];
}

/** What the table shows of a list's items. */
export function deriveListRows(
  items: readonly ListItem[],
  filters: readonly ListFilter[],
  sort: readonly ListSortLevel[],
  groupBy: string | null,
  columns: readonly ListColumn[],
  members: Members,
): ListRows {
  const columnOf: ColumnOf = (id) => columns.find((column) => column.id === id);
  // Gathers the filters by column, so that filtersOf prepares a cell once for all of them: two
  // filters on one column and one on another make two entries. A filter whose column is not found
  // still applies, with the column undefined.
  const filtered = [...new Set(filters.map(({ columnId }) => columnId))].map((id) => ({
    ...{ id, column: columnOf(id), own: filters.filter(({ columnId }) => columnId === id) },
  }));
  const passing = items.filter(({ fieldValues }) =>
    filtered.every(({ id, column, own }) => own.every(filtersOf(fieldValues[id], column, members))),
  );
  const shown = sorted(passing, sort, columnOf);
  // A groupBy that names no existing column leaves the rows ungrouped.
  const groupColumn = groupBy === null ? undefined : columnOf(groupBy);
  return groupColumn ? { items: shown, groups: grouped(shown, groupColumn, members) } : { items: shown };
}
