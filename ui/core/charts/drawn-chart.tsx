/*
 * Draws bars, areas and lines with Recharts over one shared row of labels. Each label becomes a
 * data row with its place and one value per series, filed under the index of the series. That
 * index ties things together: it is the `dataKey` of the shape and part of the id of its gradient.
 * Shapes are painted in `currentColor`, so the class of a series decides its colour. The tooltip
 * reads the original series again by place.
 */
import { useId } from "react";
import {
  Area,
  Bar,
  type BarShapeProps,
  CartesianGrid,
  ComposedChart,
  type DotItemDotProps,
  Line,
  Rectangle,
  ReferenceLine,
  Tooltip,
  XAxis,
  YAxis,
} from "recharts";
import { exactNumber } from "./chart-numbers";
import type { ChartScale } from "./chart-scale";
import { type ChartSeries, pointText, toneClass } from "./chart-series";
import { ChartTip } from "./chart-tip";

/** The scale stands in the gutter of the page, so that the plot begins on the edge of its words. */
const SCALE_WIDTH = 40;
/**
 * Lies between the numbers of the scale and the plot.
 */
const SCALE_GAP = 12;
const LABELS_HEIGHT = 24;
/**
 * Width of a line, and also the height and corner radius of a bar's cap; dashed lines get half of
 * it.
 */
const STROKE = 2;
const DOT = 3;

/**
 * The chart fills its parent, which therefore needs a height of its own.
 */
export const FILL_SIZE = { width: "100%", height: "100%" };
/** The topmost line is drawn whole. */
const MARGIN = { top: 1, right: 0, bottom: 0, left: 0 };

/** A colour that fades towards the ground. */
const Fade = ({ id, className }: { id: string; className: string }) => (
  <linearGradient id={id} className={className} x1="0" y1="0" x2="0" y2="1">
    <stop offset="0" stopColor="currentColor" stopOpacity={0.3} />
    <stop offset="1" stopColor="currentColor" stopOpacity={0} />
  </linearGradient>
);

export interface DrawnChartProps {
  name: string;
  labels: readonly string[];
  series: readonly ChartSeries[];
  /**
   * One for each label, in the same order; an empty one prints nothing.
   */
  marks: readonly string[];
  scale: ChartScale;
  formatTick: (value: number) => string;
}

export function DrawnChart({ name, labels, series, marks, scale, formatTick }: DrawnChartProps) {
  // Keeps the gradient ids of several charts on one page apart, since `url(#...)` looks them up in
  // the whole document.
  const id = useId();
  // Is -1 without labels and then matches no index.
  const last = labels.length - 1;
  // Spreading the array makes its indexes the keys: two series with 5 and 7 at the first label
  // give `{ place: 0, 0: 5, 1: 7 }`. A missing value becomes null, which leaves a gap in a line
  // and not a zero.
  const rows = labels.map((_, place) => ({ place, ...series.map((one) => one.values[place] ?? null) }));

  const draw = ({ kind, tone, isDashed, isStraight, hasDots }: ChartSeries, at: number) => {
    const dotClass = `chart-dot ${toneClass(tone)}`;
    const shared = { dataKey: String(at), className: toneClass(tone), isAnimationActive: false };
    if (kind === "bar") {
      // A bar with a tone is filled evenly. One without fades towards the ground beneath a solid
      // cap, which is never higher than the bar: a height of 1 gets a cap of 1.
      const shape = ({ x, y, width, height, index, isActive }: BarShapeProps) => {
        // Among days the latest is the bright one.
        const isBright = !tone && (isActive || index === last);
        const box = { x, y, width };
        if (tone) return <Rectangle {...box} height={height} radius={[STROKE, STROKE, 0, 0]} fill="currentColor" />;
        return (
          <g className={isBright ? "chart-bright" : undefined}>
            <rect {...box} height={height} fill={`url(#${id}${isBright ? "bright" : at})`} />
            <Rectangle {...box} height={Math.min(STROKE, height)} radius={[STROKE, STROKE, 0, 0]} fill="currentColor" />
          </g>
        );
      };
      // The least size keeps a very small value visible.
      return <Bar key={at} {...shared} shape={shape} activeBar minPointSize={1} />;
    }
    const line = {
      ...shared,
      type: isStraight ? ("linear" as const) : ("monotone" as const),
      stroke: "currentColor",
      strokeWidth: isDashed ? STROKE / 2 : STROKE,
      strokeDasharray: isDashed ? "4 4" : undefined,
      activeDot: { r: DOT, className: dotClass },
      // With `hasDots` every point gets a dot; an area without it marks just its latest point.
      dot: ({ cx, cy, index }: DotItemDotProps) =>
        (hasDots || (kind === "area" && index === last)) && (
          <circle key={index} className={dotClass} cx={cx} cy={cy} r={DOT} />
        ),
    };
    return kind === "area" ? (
      <Area key={at} {...line} fill={`url(#${id}${at})`} fillOpacity={1} />
    ) : (
      <Line key={at} {...line} />
    );
  };

  // A series without a number at this place adds no line, while 0 does. Cost with 1234 on Mon
  // reads "Cost · Mon: 1,234".
  const tipAt = (place: number) =>
    series.flatMap(({ name, values }) => {
      const value = values[place];
      return typeof value === "number" ? pointText(name, labels[place] ?? "", exactNumber(value)) : [];
    });

  // The horizontal axis runs over places, not labels, so equal labels stay apart; `marks` supplies
  // the words. The chart hands over its active index in a form that `Number` turns into a place.
  return (
    <ComposedChart
      responsive
      style={FILL_SIZE}
      margin={MARGIN}
      data={rows}
      barCategoryGap="20%"
      barGap={1}
      role="img"
      aria-label={name}
    >
      <defs>
        {series.map(({ tone }, at) => (
          <Fade key={at} id={`${id}${at}`} className={toneClass(tone)} />
        ))}
        <Fade id={`${id}bright`} className="chart-bright" />
      </defs>
      <CartesianGrid vertical={false} stroke="var(--line-strong)" strokeDasharray="4 4" />
      <XAxis
        dataKey="place"
        scale="band"
        height={LABELS_HEIGHT}
        interval={0}
        tickLine={false}
        axisLine={false}
        tickFormatter={(place: number) => marks[place] ?? ""}
        tick={{ fill: "var(--text-3)" }}
      />
      <YAxis
        width={SCALE_WIDTH}
        domain={[scale.min, scale.max]}
        ticks={scale.ticks}
        interval={0}
        tickMargin={SCALE_GAP}
        tickSize={0}
        tickLine={false}
        axisLine={false}
        tickFormatter={formatTick}
        tick={{ fill: "var(--text-3)" }}
      />
      <ReferenceLine y={0} stroke="var(--line-strong)" />
      {series.map(draw)}
      <Tooltip
        cursor={false}
        isAnimationActive={false}
        content={({ active, activeIndex }) => <ChartTip lines={active ? tipAt(Number(activeIndex)) : []} />}
      />
    </ComposedChart>
  );
}
