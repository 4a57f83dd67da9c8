import { compareTexts } from "./compare-texts";

export type SortValue = string | number | null | undefined;

export interface Sort {
  column: string;
  direction: "ascending" | "descending";
}

/** What a press on a column's head does: up, down, then the list's own order again. */
export function nextSort(sort: Sort | null, column: string): Sort | null {
  if (sort?.column !== column) return { column, direction: "ascending" };
  return sort.direction === "ascending" ? { column, direction: "descending" } : null;
}

const compare = (one: string | number, other: string | number) =>
  typeof one === "number" && typeof other === "number" ? one - other : compareTexts(String(one), String(other));

/** Rows without a value come last whichever way the others run; equal ones keep their order. */
export function sortRows<T>(rows: readonly T[], sortBy: (row: T) => SortValue, direction: Sort["direction"]): T[] {
  const sign = direction === "ascending" ? 1 : -1;
  const present: { row: T; value: string | number }[] = [];
  const missing: T[] = [];
  for (const row of rows) {
    const value = sortBy(row);
    if (value === null || value === undefined || value === "" || Number.isNaN(value)) missing.push(row);
    else present.push({ row, value });
  }
  present.sort((one, other) => sign * compare(one.value, other.value));
  return [...present.map(({ row }) => row), ...missing];
}
