import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";

/**
 * The chosen line of a list that is steered from its search field. It stays chosen while others come in above it. Until
 * the user chooses, it is the best one, else the first.
 */
export function useSelectedRow<R extends { id: string }>(rows: readonly R[], run: (row: R) => void, best?: R) {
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

  return { index, select, selectBest: () => select(null), onKey, list };
}
