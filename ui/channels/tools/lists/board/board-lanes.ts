import { type ListColumn, type ListItem, type SelectOptionTone, selectOptions } from "../record";

export interface BoardLane {
  id: string;
  title: string;
  tone: SelectOptionTone;
  /** What an item gets that is dropped here. */
  value: string | null;
  items: ListItem[];
}

const NO_VALUE = "no value";

/** One lane for each option; items without any of them stand in a last one. */
export function boardLanes(items: readonly ListItem[], column: ListColumn): BoardLane[] {
  const lanes = selectOptions(column).map(
    ({ value, label, color }): BoardLane => ({
      id: `option ${value}`,
      title: label,
      tone: color,
      value,
      items: [],
    }),
  );
  const byValue = new Map<unknown, BoardLane>(lanes.map((lane) => [lane.value, lane]));
  const rest: BoardLane = { id: NO_VALUE, title: "No value", tone: "gray", value: null, items: [] };
  for (const item of items) (byValue.get(item.fieldValues[column.id]) ?? rest).items.push(item);
  return rest.items.length > 0 ? [...lanes, rest] : lanes;
}
