import { localStore, recordOf } from "@core";
import {
  type ListColumn,
  type ListFilter,
  type ListPlace,
  type ListSortLevel,
  type ListView,
  parseFilters,
} from "../record";

/** How the user has the table of a list: which items, which columns, in what order. */
export interface ListViewState {
  /** All of them have to pass. */
  filters: readonly ListFilter[];
  hiddenColumns: readonly string[];
  sort: readonly ListSortLevel[];
  groupBy: string | null;
}

export const PLAIN_VIEW_STATE: ListViewState = { filters: [], hiddenColumns: [], sort: [], groupBy: null };

export const LIST_VIEW_STATE_KEY = ({ channelSlug, listId }: ListPlace): string =>
  `qor:listview:${channelSlug}:${listId}`;

function parseSort(stored: unknown): ListSortLevel[] {
  // One level was once stored by itself.
  const levels: unknown[] = Array.isArray(stored) ? stored : [stored];
  return levels.flatMap((level) => {
    const { columnId, dir } = recordOf(level);
    return typeof columnId === "string" && columnId ? [{ columnId, dir: dir === "desc" ? "desc" : "asc" }] : [];
  });
}

/** Null for what is no JSON, which stays as it is. */
function readStored(key: string): ListViewState | null {
  try {
    const { filters, hiddenColumns, sort, groupBy } = recordOf(JSON.parse(localStore.get(key) ?? "{}"));
    return {
      filters: parseFilters(filters),
      hiddenColumns: Array.isArray(hiddenColumns) ? hiddenColumns.filter((id) => typeof id === "string") : [],
      sort: parseSort(sort),
      groupBy: typeof groupBy === "string" ? groupBy : null,
    };
  } catch {
    return null;
  }
}

export const readViewState = (place: ListPlace): ListViewState =>
  readStored(LIST_VIEW_STATE_KEY(place)) ?? PLAIN_VIEW_STATE;

/** Another window may have changed the parts that this change leaves alone. */
export function storeViewState(place: ListPlace, change: Partial<ListViewState>, columns: readonly ListColumn[]): void {
  const key = LIST_VIEW_STATE_KEY(place);
  const stored = readStored(key);
  if (stored) localStore.set(key, JSON.stringify(knownPartsOf({ ...stored, ...change }, columns)));
}

/** Without what names columns that are gone. At least one column shows. */
export function knownPartsOf(state: ListViewState, columns: readonly ListColumn[]): ListViewState {
  const ids = new Set(columns.map(({ id }) => id));
  const hidden = state.hiddenColumns.filter((id) => ids.has(id));
  return {
    filters: state.filters.filter(({ columnId }) => ids.has(columnId)),
    hiddenColumns: hidden.length < ids.size ? hidden : [],
    sort: state.sort.filter(({ columnId }) => ids.has(columnId)),
    groupBy: state.groupBy !== null && ids.has(state.groupBy) ? state.groupBy : null,
  };
}

/** What a press on a column's head makes of the order. With Shift the other levels stay. */
export function toggleSortLevel(
  sort: readonly ListSortLevel[],
  columnId: string,
  withShift: boolean,
): readonly ListSortLevel[] {
  const level = sort.find((known) => known.columnId === columnId);
  if (!level) return [...(withShift ? sort : []), { columnId, dir: "asc" }];
  if (!withShift && sort.length > 1) return [{ columnId, dir: "asc" }];
  if (level.dir === "desc") return sort.filter((known) => known !== level);
  return sort.map((known) => (known === level ? { columnId, dir: "desc" } : known));
}

export const viewStateOf = (view: ListView, columns: readonly ListColumn[]): ListViewState => ({
  filters: view.filters,
  hiddenColumns: view.visibleColumns.length
    ? columns.map(({ id }) => id).filter((id) => !view.visibleColumns.includes(id))
    : [],
  sort: view.sortBy.map(({ columnId, direction }) => ({ columnId, dir: direction })),
  groupBy: view.groupBy ?? null,
});

export const viewOf = (state: ListViewState, name: string, columns: readonly ListColumn[]): Omit<ListView, "id"> => ({
  name,
  isDefault: false,
  filters: [...state.filters],
  sortBy: state.sort.map(({ columnId, dir }) => ({ columnId, direction: dir })),
  groupBy: state.groupBy,
  visibleColumns: columns.map(({ id }) => id).filter((id) => !state.hiddenColumns.includes(id)),
});
