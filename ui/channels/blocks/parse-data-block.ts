/*
 * Reads tables and charts on the terms that everything fits or nothing is kept. readAll carries
 * this: it stops at the first entry that fails, and because rows, their cells and the points of a
 * series are read through nested calls of it, one bad value deep inside ends the whole block. The
 * readers signal failure with undefined, while parseTable and parseChart answer null to their
 * caller.
 */
import { chartScale, stripControlChars } from "@core";
import { isRecord } from "@shared/is-record";
import {
  BLOCK_KIT_CAPS,
  type ChartBlock,
  type ChartPoint,
  type ChartSeries,
  type TableBlock,
  type TableCell,
  type TableColumn,
} from "./message-block";
import { type Fields, isFiniteNumber, isTextOrAbsent, strictText, tokenOf } from "./read-fields";

const TITLE = 300;
const LABEL = 80;

/** All of a list's entries, read; null when the list has too few or too many, or one of them cannot be read. */
function readAll<T>(list: unknown, least: number, most: number, read: (entry: unknown) => T | undefined): T[] | null {
  if (!Array.isArray(list) || list.length < least || list.length > most) return null;
  const entries: T[] = [];
  for (const value of list) {
    const entry = read(value);
    // Undefined is the sign of failure because null is a valid cell.
    if (entry === undefined) return null;
    entries.push(entry);
  }
  return entries;
}

function readColumn(value: unknown): TableColumn | undefined {
  if (!isRecord(value)) return undefined;
  const key = tokenOf(value.key);
  const label = strictText(value.label, LABEL);
  const { align } = value;
  if (!key || !label) return undefined;
  if (align === undefined) return { key, label };
  // A missing alignment is fine, an unknown one is a fault that costs the table.
  return align === "left" || align === "center" || align === "right" ? { key, label, align } : undefined;
}

function readCell(value: unknown): TableCell | undefined {
  if (value === null || typeof value === "boolean" || isFiniteNumber(value)) return value;
  return typeof value === "string" && value.length <= BLOCK_KIT_CAPS.tableCell ? stripControlChars(value) : undefined;
}

/** One fault anywhere drops the whole table: half of it would tell something else. */
export function parseTable(block: Fields): TableBlock | null {
  const columns = readAll(block.columns, 1, BLOCK_KIT_CAPS.tableColumns, readColumn);
  // Column keys must differ: a, b, a gives a set of 2 for 3 columns, and the table is dropped.
  if (!columns || new Set(columns.map((column) => column.key)).size < columns.length) return null;
  // Least and most are both the column count, so a row has exactly one cell per column. Without
  // the ?? undefined, the null of a failed row would pass as an entry.
  const readRow = (row: unknown) => readAll(row, columns.length, columns.length, readCell) ?? undefined;
  const rows = readAll(block.rows, 0, BLOCK_KIT_CAPS.tableRows, readRow);
  // strictText alone gives undefined for a bad title and for a missing one; only this check tells
  // them apart.
  if (!rows || !isTextOrAbsent(block.title, TITLE)) return null;
  return { type: "table", title: strictText(block.title, TITLE), columns, rows };
}

function readPoint(value: unknown): ChartPoint | undefined {
  if (!isRecord(value) || !isFiniteNumber(value.y)) return undefined;
  const x = isFiniteNumber(value.x) ? value.x : strictText(value.x, LABEL);
  return x === undefined ? undefined : { x, y: value.y };
}

function readSeries(value: unknown): ChartSeries | undefined {
  if (!isRecord(value)) return undefined;
  const label = strictText(value.label, LABEL);
  const points = readAll(value.points, 1, BLOCK_KIT_CAPS.chartPoints, readPoint);
  return label && points ? { label, points } : undefined;
}

const pieSum = (points: ChartPoint[]): number => points.reduce((sum, point) => sum + point.y, 0);

function isPie(series: ChartSeries[]): boolean {
  const [only, ...others] = series;
  if (!only || others.length || only.points.some((point) => point.y < 0)) return false;
  const sum = pieSum(only.points);
  // Finite values can still overflow when added, as 1e308 and 1e308 give Infinity, and a pie of
  // zeros has nothing to share out.
  return sum > 0 && Number.isFinite(sum);
}

export function parseChart(block: Fields): ChartBlock | null {
  const { kind } = block;
  if (kind !== "bar" && kind !== "line" && kind !== "pie") return null;
  if (!isTextOrAbsent(block.title, TITLE)) return null;
  if (!isTextOrAbsent(block.x_label, LABEL) || !isTextOrAbsent(block.y_label, LABEL)) return null;
  const series = readAll(block.series, 1, BLOCK_KIT_CAPS.chartSeries, readSeries);
  if (!series || (kind === "pie" && !isPie(series))) return null;
  // Only asks whether there is a scale for the values of all series together; the scale itself is
  // not kept.
  if (!chartScale(series.flatMap(({ points }) => points.map((point) => point.y)))) return null;
  return {
    type: "chart",
    kind,
    title: strictText(block.title, TITLE),
    x_label: strictText(block.x_label, LABEL),
    y_label: strictText(block.y_label, LABEL),
    series,
  };
}
