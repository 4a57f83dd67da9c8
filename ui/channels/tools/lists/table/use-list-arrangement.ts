import { useLoaded, type Writes } from "@core";
import { useCallback, useEffect, useMemo, useState } from "react";
import {
  deleteView,
  LIST_VIEWS,
  type ListColumn,
  type ListPlace,
  type ListView,
  saveView,
  setDefaultView,
  withRecord,
} from "../record";
import {
  knownPartsOf,
  type ListViewState,
  PLAIN_VIEW_STATE,
  readViewState,
  storeViewState,
  viewOf,
  viewStateOf,
} from "./list-arrangement";

export interface SavedViews {
  views: readonly ListView[];
  /** The one that was applied last, until something is changed. */
  active: ListView | undefined;
  apply: (view: ListView) => void;
  save: (name: string) => void;
  makeDefault: (view: ListView) => void;
  remove: (view: ListView) => void;
}

export interface ListArrangement {
  state: ListViewState;
  change: (change: Partial<ListViewState>) => void;
  reset: () => void;
  saved: SavedViews;
}

const NONE: readonly ListView[] = [];

/** The saved view that was applied last, which outlasts a look at a list's other views. */
export interface ActiveView {
  /** Null for none, undefined until the table of the open list is shown. */
  activeView: string | null | undefined;
  onActiveView: (id: string | null) => void;
}

/** How the table is arranged: kept on this computer, and under names in the engine. */
export function useListArrangement(
  place: ListPlace,
  columns: readonly ListColumn[],
  { write }: Writes,
  { activeView, onActiveView }: ActiveView,
): ListArrangement {
  const { channelSlug, listId } = place;
  const at = useMemo(() => ({ channelSlug, listId }), [channelSlug, listId]);
  const [taken, setTaken] = useState(() => readViewState(at));
  const state = useMemo(() => knownPartsOf(taken, columns), [taken, columns]);
  const { value: views = NONE, reload, change: changeViews } = useLoaded(at, LIST_VIEWS);

  const change = useCallback(
    (changed: Partial<ListViewState>) => {
      setTaken((before) => ({ ...before, ...changed }));
      onActiveView(null);
      storeViewState(at, changed, columns);
    },
    [at, columns, onActiveView],
  );
  const apply = useCallback(
    (view: ListView) => {
      change(viewStateOf(view, columns));
      onActiveView(view.id);
    },
    [change, columns, onActiveView],
  );

  // The list opens in its default view, unless somebody was quicker to arrange it.
  const isLoaded = views !== NONE;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what comes first
  useEffect(() => {
    if (!isLoaded || activeView !== undefined) return;
    const [only, another] = views.filter(({ isDefault }) => isDefault);
    if (only && !another) apply(only);
    else onActiveView(null);
  }, [isLoaded]);

  const saved: SavedViews = {
    views,
    active: views.find(({ id }) => id === activeView),
    apply,
    save: (name) =>
      void write("save view", async () => {
        const view = await saveView(at, viewOf(state, name, columns));
        changeViews((known) => withRecord(known, view));
        onActiveView(view.id);
        await reload({ quiet: true });
      }),
    makeDefault: (view) =>
      void write(`view ${view.id}`, async () => {
        await setDefaultView(at, view.id);
        await reload({ quiet: true });
      }),
    remove: (view) =>
      void write(`view ${view.id}`, async () => {
        await deleteView(at, view.id);
        await reload({ quiet: true });
      }),
  };
  return { state, change, reset: () => change(PLAIN_VIEW_STATE), saved };
}
