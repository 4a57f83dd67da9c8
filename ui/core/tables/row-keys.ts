import { firstFocusableIn, focusableIn } from "../overlay/focusable";

/** Fields that use the arrows themselves. */
const USES_ARROWS = "input:not([type=checkbox]), select, option, textarea, [role=menu] *, [role=listbox] *";

/** The row that an arrow leads to from the one that has the focus; null for any other key and place. */
export function rowForKey(key: string, target: Element, count: number): number | null {
  const row = target.closest<HTMLElement>("tr[data-row]");
  if (!row || target.matches(USES_ARROWS)) return null;
  const at = Number(row.dataset["row"]);
  const targets: Record<string, number> = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: count - 1 };
  const next = targets[key];
  return next === undefined || next < 0 || next >= count || next === at ? null : next;
}

/** The cell and which of its controls; -1 for the cell itself, and for the row. */
export interface PlaceInRow {
  cell: number;
  control: number;
  /** Whether it is written in. */
  isField?: boolean;
}

const FIELD = "input:not([type=checkbox]), textarea";

export function placeInRow(target: Element): PlaceInRow {
  const cell = target.closest<HTMLTableCellElement>("td, th");
  if (!cell) return { cell: -1, control: -1 };
  const control = target instanceof HTMLElement ? focusableIn(cell).indexOf(target) : 0;
  return { cell: cell.cellIndex, control, isField: target.matches(FIELD) };
}

/** Focuses the same control of another row, or the nearest that this row has. */
export function focusInRow(row: HTMLTableRowElement, place: PlaceInRow): void {
  const cell = row.cells[place.cell];
  const takesFocus = cell && cell.tabIndex >= 0 ? cell : undefined;
  // What somebody goes on typing must not press a button that has come in the field's place.
  const controls = (cell ? focusableIn(cell) : []).filter((known) => !place.isField || known.matches(FIELD));
  const nearest = place.control < 0 ? takesFocus : controls[place.control];
  const control = place.cell < 0 ? row : (nearest ?? controls.at(-1) ?? takesFocus ?? firstFocusableIn(row));
  control?.focus({ preventScroll: true });
}
