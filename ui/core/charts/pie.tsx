/*
 * Turns labelled numbers into a framed pie with a legend and rows of exact figures, while the
 * drawing itself is loaded late. Legend and rows take every slice, the drawing only those above
 * zero. Tones go by place before that filter, so a slice keeps its legend's colour when one ahead
 * of it is left out.
 */
import { latePart } from "../late-part";
import { ChartFrame, type ChartFrameProps } from "./chart-frame";
import { exactNumber } from "./chart-numbers";
import { toneAt, toneClass } from "./chart-series";

export interface PieSlice {
  label: string;
  /** In the legend, where the label is too long for it. */
  shortLabel?: string;
  value: number;
}

export interface PieProps extends Pick<ChartFrameProps, "title" | "label" | "isTall"> {
  slices: readonly PieSlice[];
}

const DrawnPie = latePart(() => import("./drawn-pie").then((module) => module.DrawnPie));

/** Shares of a whole, clockwise from the top. */
export function Pie({ slices, ...frame }: PieProps) {
  // Values of 3 and 1 make a sum of 4, and their texts end in (75.0%) and (25.0%).
  const sum = slices.reduce((total, { value }) => total + value, 0);
  const drawn = slices.map(({ label, value }, place) => ({
    value,
    text: `${label}: ${exactNumber(value)} (${((value / sum) * 100).toFixed(1)}%)`,
    className: toneClass(toneAt(place)),
  }));
  return (
    <ChartFrame
      {...frame}
      legend={slices.map(({ label, shortLabel = label }, place) => ({
        name: shortLabel,
        className: toneClass(toneAt(place)),
      }))}
      columns={[frame.title ?? frame.label ?? ""]}
      rows={slices.map(({ label, value }) => [label, exactNumber(value)])}
    >
      <DrawnPie name={frame.label ?? frame.title ?? ""} slices={drawn.filter(({ value }) => value > 0)} />
    </ChartFrame>
  );
}
