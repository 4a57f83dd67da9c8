/*
 * Draws tables from columns and rows of ready content; SimpleTable first brings plain strings into
 * that form. RichBlockTable leaves out the head when no column has a label and puts one line of
 * text in place of missing rows. For each row rowActions decides whether it behaves as a button.
 * Nothing is stored here: activating a row just calls the caller's onActivate.
 */
import { mergeClassNames } from "@core";
import type { KeyboardEvent, ReactNode } from "react";
import "./rich-blocks.css";

export type CellAlign = "left" | "center" | "right";

export interface RichBlockTableColumn {
  /**
   * The React key of the header cell, so it must be unique among the columns. Cells are matched to
   * columns by position, not by this key.
   */
  key: string;
  label: ReactNode;
  /**
   * Reaches the header cell only; body cells need an align of their own.
   */
  align?: CellAlign;
}

export interface RichBlockTableCell {
  content?: ReactNode;
  align?: CellAlign;
  /**
   * Changes the look and sets data-empty; content is drawn all the same.
   */
  empty?: boolean;
  title?: string;
}

export interface RichBlockTableRow {
  cells: readonly RichBlockTableCell[];
  /** Makes the row a button. */
  onActivate?: () => void;
  /** The row cannot be used at the moment. */
  inert?: boolean;
}

type TablePart =
  | "root"
  | "title"
  | "wrap"
  | "table"
  | "head"
  | "headerRow"
  | "headerCell"
  | "row"
  | "activeRow"
  | "inertRow"
  | "cell"
  | "emptyCell";

export interface RichBlockTableProps {
  title?: string;
  columns: readonly RichBlockTableColumn[];
  rows: readonly RichBlockTableRow[];
  emptyText?: string;
  /** A wide table can then be reached and scrolled from the keyboard. */
  region?: boolean;
  classes?: Partial<Record<TablePart, string>>;
}

/**
 * Gives the attributes that make a row usable: none without onActivate, just aria-disabled while
 * inert, and otherwise role, focus, click and keys, since a table row has none of these by itself.
 */
function rowActions({ onActivate, inert }: RichBlockTableRow) {
  if (!onActivate) return {};
  if (inert) return { "aria-disabled": true };
  return {
    role: "button",
    tabIndex: 0,
    onClick: onActivate,
    onKeyDown: (event: KeyboardEvent) => {
      // Key events bubble up from controls inside the cells. Without the check of the target,
      // Enter on a link in a cell would activate the row as well.
      if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
      // Keeps the space key from scrolling the page.
      event.preventDefault();
      onActivate();
    },
  };
}

export function RichBlockTable(props: RichBlockTableProps) {
  const { title, columns, rows, emptyText = "No rows", region, classes = {} } = props;
  // An empty string is no label, so a SimpleTable without headers, whose columns all get "", is
  // drawn without a head.
  const hasHead = columns.some(({ label }) => label !== "" && label !== null && label !== undefined);
  const reachable = region ? { role: "region", tabIndex: 0, "aria-label": title || "Table" } : {};
  const table = (
    <div className={mergeClassNames("table scroll block-rows", classes.wrap)} {...reachable}>
      <table className={classes.table}>
        {hasHead && (
          <thead className={classes.head}>
            <tr className={classes.headerRow}>
              {columns.map(({ key, label, align }) => (
                <th key={key} scope="col" className={classes.headerCell} data-align={align}>
                  {label}
                </th>
              ))}
            </tr>
          </thead>
        )}
        <tbody>
          {rows.length === 0 && (
            <tr>
              <td colSpan={columns.length} className={mergeClassNames("faint", classes.emptyCell)}>
                {emptyText}
              </td>
            </tr>
          )}
          {rows.map((row, at) => (
            <tr
              key={at}
              className={mergeClassNames(
                classes.row,
                row.onActivate && (row.inert ? classes.inertRow : mergeClassNames("pressable", classes.activeRow)),
              )}
              {...rowActions(row)}
            >
              {row.cells.map(({ content, align, empty, title: hint }, index) => (
                <td
                  key={index}
                  className={mergeClassNames(classes.cell, empty && classes.emptyCell)}
                  data-align={align}
                  data-empty={empty || undefined}
                  title={hint}
                >
                  {content}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
  // The outer box is needed only to hold a title or to carry the root class.
  if (!title && !classes.root) return table;
  return (
    <div className={mergeClassNames("block-table", classes.root)}>
      {title && <div className={mergeClassNames("block-title", classes.title)}>{title}</div>}
      {table}
    </div>
  );
}

export interface SimpleTableProps {
  title?: string;
  headers: readonly string[];
  rows: readonly (readonly string[])[];
  colCount?: number;
  emptyText?: string;
}

/** A table of plain texts, filled up to as many columns as its longest row. */
export function SimpleTable({ title, headers, rows, emptyText, ...props }: SimpleTableProps) {
  // Two headers and a longest row of three cells give 3 columns. The 1 keeps the colSpan of the
  // empty line at one or more when there are neither headers nor rows.
  const { colCount = Math.max(headers.length, 1, ...rows.map((row) => row.length)) } = props;
  // Headers and rows are both read through these positions, so short ones are filled up with ""
  // and a given smaller colCount cuts long ones off.
  const places = Array.from({ length: colCount }, (_, index) => index);
  return (
    <RichBlockTable
      title={title}
      columns={places.map((index) => ({ key: String(index), label: headers[index] ?? "" }))}
      rows={rows.map((row) => ({ cells: places.map((index) => ({ content: row[index] ?? "" })) }))}
      emptyText={emptyText}
    />
  );
}
