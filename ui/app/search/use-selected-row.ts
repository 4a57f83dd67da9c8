import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";

interface SelectedRowOptions<R> {
  rows: readonly R[];
  /** Does what a row stands for. */
  run: (row: R) => void;
  /** Chosen until the user chooses; else it is the first. */
  best?: R;
  listId: string;
  /** Stands before a row's number in its id. */
  rowId: string;
}

/** The chosen line of a list that is steered from its search field. It stays chosen while others come in above it. */
export function useSelectedRow<R extends { id: string }>(options: SelectedRowOptions<R>) {
  const { rows, run, best, listId, rowId } = options;
  const [chosen, select] = useState<string | null>(null);
  const id = chosen ?? best?.id;
  const list = useRef<HTMLDivElement>(null);
  const index = Math.max(
    0,
    rows.findIndex((row) => row.id === id),
  );
  const row = rows[index];

  // biome-ignore lint/correctness/useExhaustiveDependencies: for each row that is chosen
  useLayoutEffect(() => {
    list.current?.querySelector("[aria-selected=true]")?.scrollIntoView?.({ block: "nearest" });
  }, [row?.id]);

  /** Answers the arrows and Enter; false for other keys. */
  const onKey = (event: KeyboardEvent): boolean => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step === undefined && event.key !== "Enter") return false;
    event.preventDefault();
    if (step === undefined) {
      if (row) run(row);
    } else select(rows[Math.min(rows.length - 1, Math.max(0, index + step))]?.id ?? null);
    return true;
  };

  return {
    selectBest: () => select(null),
    onKey,
    /** For the search field. */
    field: {
      role: "combobox",
      "aria-expanded": true,
      "aria-controls": listId,
      "aria-activedescendant": row && `${rowId}${index}`,
      autoComplete: "off",
      spellCheck: false,
      "data-autofocus": "",
    },
    /** For the `PaletteList`. */
    list: { id: listId, rowId, rows, selected: index, onSelect: select, onRun: run, listRef: list },
  };
}
