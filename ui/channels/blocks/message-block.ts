/** How much structured content one message may bring. */
export const BLOCK_KIT_CAPS = {
  tableColumns: 12,
  tableRows: 200,
  tableCell: 200,
  chartSeries: 6,
  chartPoints: 200,
  containerChildren: 20,
  containerDepth: 2,
  dataCells: 5000,
  totalBlocks: 100,
} as const;

/**
 * A row of a section: `k` is drawn as the term and `v` as its value, in which inline markup works.
 */
export interface BlockField {
  k: string;
  v: string;
  icon?: string;
}

export type ContextElement =
  | { type: "status"; status: string; text: string }
  | { type: "icon-text"; icon?: string; tone?: string; text: string }
  | { type: "text"; text: string }
  | { type: "sep" }
  | { type: "link"; url: string; text: string };

/** Opens its address, or copies its value. */
export interface BlockButton {
  type: "button";
  text: string;
  style?: "primary" | "danger";
  icon?: string;
  url?: string;
  /**
   * Goes together with `value`. When `url` is set too, the button is drawn as a link and copies
   * nothing.
   */
  action?: "copy";
  value?: string;
}

export type ColumnAlign = "left" | "center" | "right";
export type TableCell = string | number | boolean | null;

export interface TableColumn {
  /**
   * Unique within a table; a table that repeats a key is dropped as a whole.
   */
  key: string;
  label: string;
  align?: ColumnAlign;
}

export interface TableBlock {
  type: "table";
  title?: string;
  columns: TableColumn[];
  /**
   * Cells belong to columns by position, and a row with more cells than columns costs the whole
   * table. Null marks an empty cell.
   */
  rows: TableCell[][];
}

export interface ChartPoint {
  /**
   * Compared as text when series are lined up, so 1 and "1" are the same category.
   */
  x: number | string;
  y: number;
}

export interface ChartSeries {
  label: string;
  points: ChartPoint[];
}

export interface ChartBlock {
  type: "chart";
  /**
   * A pie takes no negative values and needs a finite sum above zero. The points of all its series
   * become slices of one pie.
   */
  kind: "bar" | "line" | "pie";
  title?: string;
  x_label?: string;
  y_label?: string;
  series: ChartSeries[];
}

/** A checked piece of a message's structured content. */
export type MessageBlock =
  | { type: "header"; text: string; url?: string }
  | { type: "section"; text?: string; fields?: BlockField[] }
  | { type: "context"; elements: ContextElement[] }
  | { type: "actions"; elements: BlockButton[] }
  | { type: "divider" }
  | TableBlock
  | ChartBlock
  | { type: "container"; title: string; blocks: MessageBlock[] };
