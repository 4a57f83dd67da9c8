/*
 * Works out the geometry of charts as numbers and path strings, and draws nothing itself. For bars
 * and lines, plotOf comes first: it fixes the scale and a place for each category, and the helpers
 * for labels, bars and lines take its result so that they agree. Pies need no plot, as their
 * slices come straight from the points.
 */
import { cutText } from "@core";
import { type ChartScale, chartScale } from "./chart-scale";
import type { ChartBlock, ChartPoint } from "./message-block";
import { pieSum } from "./parse-data-block";

/** The drawing's own units. */
export const CHART_BOX = { width: 560, height: 240 };
/**
 * Within the box this leaves 48 on the left, 30 below (240 - 12 - 198) and 12 on the other two
 * sides.
 */
export const PLOT = { left: 48, top: 12, width: 500, height: 198 };
const PIE = { x: 280, y: 120, radius: 108 };

const X_LABELS = 10;
const X_LABEL_LENGTH = 10;
/**
 * The bars of a category fill this part of its band; the rest is the gap, half on each side.
 */
const GROUP_SHARE = 0.72;
const MOST_DOTS = 40;

const exact = new Intl.NumberFormat("en-US", { maximumFractionDigits: 4 });
const compact = new Intl.NumberFormat("en-US", { notation: "compact", maximumFractionDigits: 2 });

export const exactNumber = (value: number): string => exact.format(value);
export const compactNumber = (value: number): string => compact.format(value);
export const pointLabel = (x: ChartPoint["x"]): string => (typeof x === "number" ? compactNumber(x) : x);

/** Places the points of a bar or line chart. */
export interface Plot {
  scale: ChartScale;
  categories: ChartPoint["x"][];
  band: number;
  /** The middle of a point's category. */
  xOf: (x: ChartPoint["x"]) => number;
  yOf: (value: number) => number;
}

/**
 * Gives null when the values allow no scale, so a caller has to check before it uses the helpers.
 */
export function plotOf({ series }: ChartBlock): Plot | null {
  const points = series.flatMap((one) => one.points);
  const scale = chartScale(points.map((point) => point.y));
  if (!scale) return null;
  // Keyed by text, so 1 and "1" share a place, and so do equal categories of several series. The
  // order is that of first appearance.
  const byText = new Map(points.map(({ x }) => [String(x), x]));
  const places = new Map(Array.from(byText.keys(), (text, index) => [text, index]));
  // With 4 categories the band is 125 wide and the first middle lies at 48 + 62.5 = 110.5. The
  // lower bound of 1 avoids a division by zero.
  const band = PLOT.width / Math.max(places.size, 1);
  return {
    scale,
    categories: [...byText.values()],
    band,
    xOf: (x) => PLOT.left + band * ((places.get(String(x)) ?? 0) + 0.5),
    // The y axis of a drawing grows downwards, so the scale's top lands at 12 and its bottom at
    // 210.
    yOf: (value) => PLOT.top + PLOT.height - ((value - scale.min) / (scale.max - scale.min)) * PLOT.height,
  };
}

export interface XLabel {
  x: number;
  text: string;
}

/** So many labels that they do not run into each other. */
export function xLabels({ categories, xOf }: Plot): XLabel[] {
  // 25 categories give a step of 3, hence 9 labels. With none the step is 0, but the filter then
  // never runs.
  const every = Math.ceil(categories.length / X_LABELS);
  return categories
    .filter((_, index) => index % every === 0)
    .map((x) => {
      const text = pointLabel(x);
      return { x: xOf(x), text: text.length > X_LABEL_LENGTH ? `${cutText(text, X_LABEL_LENGTH - 1)}…` : text };
    });
}

export interface Bar {
  x: number;
  y: number;
  width: number;
  height: number;
}

export function barOf(plot: Plot, point: ChartPoint, seriesIndex: number, seriesCount: number): Bar {
  const group = plot.band * GROUP_SHARE;
  // A band of 100 has a group of 72, so two series get 36 each, drawn 35 wide to leave a gap.
  const width = Math.max(group / seriesCount, 1);
  const zero = plot.yOf(0);
  const end = plot.yOf(point.y);
  // The smaller y is the top edge, so a negative bar hangs down from the zero line. A value of
  // zero still shows as a sliver.
  return {
    x: plot.xOf(point.x) - group / 2 + width * seriesIndex,
    y: Math.min(zero, end),
    width: Math.max(width - 1, 1),
    height: Math.max(Math.abs(zero - end), 0.5),
  };
}

export const linePoints = (plot: Plot, points: ChartPoint[]): string =>
  points.map((point) => `${plot.xOf(point.x).toFixed(1)},${plot.yOf(point.y).toFixed(1)}`).join(" ");

/** A dot for each point only where they stay apart. */
export const hasDots = (points: ChartPoint[]): boolean => points.length <= MOST_DOTS;

export interface Slice {
  /** Its place among the points, which decides on the colour. */
  index: number;
  point: ChartPoint;
  share: number;
  path: string;
}

/**
 * Takes a part of a full turn. The quarter taken off puts 0 at the top, (280, 12), and 0.25 on the
 * right, (388, 120).
 */
const onCircle = (turn: number) => {
  const angle = (turn - 0.25) * 2 * Math.PI;
  const x = PIE.x + PIE.radius * Math.cos(angle);
  const y = PIE.y + PIE.radius * Math.sin(angle);
  return `${x.toFixed(2)} ${y.toFixed(2)}`;
};

function slicePath(from: number, share: number): string {
  const { x, y, radius } = PIE;
  const arc = `A${radius} ${radius} 0`;
  // An arc that ends where it starts draws nothing, so a full pie is made of two halves.
  if (share >= 1) return `M${onCircle(0)}${arc} 1 1 ${onCircle(0.5)}${arc} 1 1 ${onCircle(0)}Z`;
  return `M${x} ${y}L${onCircle(from)}${arc} ${share > 0.5 ? 1 : 0} 1 ${onCircle(from + share)}Z`;
}

/** A pie's slices, clockwise from the top. */
export function slicesOf(points: ChartPoint[]): Slice[] {
  // The sum must be finite and above zero, or the shares mean nothing.
  const sum = pieSum(points);
  let from = 0;
  return points.flatMap((point, index) => {
    const share = point.y / sum;
    const slice = { index, point, share, path: slicePath(from, share) };
    from += share;
    // Empty slices are dropped only here, after counting: for 3, 0, 1 the indexes 0 and 2 remain,
    // so the colours do not shift.
    return point.y > 0 ? [slice] : [];
  });
}
