import { latePart } from "../late-part";
import { ChartFrame, type ChartFrameProps } from "./chart-frame";
import { compactNumber, exactNumber } from "./chart-numbers";
import { type ChartScale, chartScale } from "./chart-scale";
import { type ChartSeries, legendClass } from "./chart-series";

export interface ChartProps extends Pick<ChartFrameProps, "title" | "label" | "xLabel" | "yLabel" | "isTall"> {
  /** What the values belong to, from left to right. */
  labels: readonly string[];
  series: readonly ChartSeries[];
  /** Below the plot in place of the labels: one for each, empty for none. */
  marks?: readonly string[];
  /** In place of round numbers around the values. */
  scale?: ChartScale;
  /** Writes the numbers of the scale. */
  formatTick?: (value: number) => string;
  /** The values come in whole pieces. */
  isWhole?: boolean;
}

const MOST_MARKS = 10;
const MARK_LENGTH = 10;

/** So many labels that they do not run into each other. */
export function marksOf(labels: readonly string[]): string[] {
  const every = Math.ceil(labels.length / MOST_MARKS);
  return labels.map((label, place) => {
    if (place % every !== 0) return "";
    const letters = [...label];
    return letters.length > MARK_LENGTH ? `${letters.slice(0, MARK_LENGTH - 1).join("")}…` : label;
  });
}

const shortNumber = (value: number) => (Math.abs(value) < 10_000 ? exactNumber(value) : compactNumber(value));

/** The library that draws is larger than most screens, so it comes when there is something to draw. */
const DrawnChart = latePart(() => import("./drawn-chart").then((module) => module.DrawnChart));

/** Lines, areas and bars over the same labels. Left and Right go from value to value. */
export function Chart(props: ChartProps) {
  const { labels, series, marks = marksOf(labels), formatTick = shortNumber, isWhole, ...frame } = props;
  const values = series.flatMap((one) => one.values.filter((value) => value !== null));
  const scale = props.scale ?? chartScale(values, isWhole ? 1 : 0);
  const legend = series.filter(({ name, isUnlisted }) => name && !isUnlisted);
  return (
    <ChartFrame
      {...frame}
      legend={legend.length > 1 ? legend.map((one) => ({ name: one.name ?? "", className: legendClass(one) })) : []}
      columns={series.map(({ name }) => name ?? frame.title ?? frame.label ?? "")}
      rows={labels.map((label, place) => [label, ...series.map((one) => textOf(one.values[place]))])}
    >
      {scale && (
        <DrawnChart
          name={frame.label ?? frame.title ?? ""}
          labels={labels}
          series={series}
          marks={marks}
          scale={scale}
          formatTick={formatTick}
        />
      )}
    </ChartFrame>
  );
}

const textOf = (value: number | null | undefined) => (value === null || value === undefined ? "" : exactNumber(value));
