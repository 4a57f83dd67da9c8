/*
 * Frames a plot with height labels beside it and day labels below. The plot itself is passed in as
 * children and must scale its values by the same chartTop, or the labels won't fit it. As an
 * image, the whole chart is announced through one text.
 */
import type { ReactNode } from "react";
import { chartTop, edgeLabels, heightLabels } from "./chart-scale";
import "./charts.css";

export interface ChartProps {
  values: readonly number[];
  /** One for each value. */
  labels: readonly string[];
}

/** The scale around a plot. Who cannot see the drawing hears its values. */
export function Chart({ values, labels, children }: ChartProps & { children: ReactNode }) {
  // Without values the text is empty, and "No data" is announced instead.
  const spoken = values.map((value, place) => `${labels[place] ?? ""}: ${value}`).join(", ");
  return (
    <div className="chart" role="img" aria-label={spoken || "No data"}>
      <div className="chart-y">
        {heightLabels(chartTop(values)).map((label, place) => (
          <span key={place}>{label}</span>
        ))}
      </div>
      <div className="chart-plot">{children}</div>
      <div className="chart-x">
        {edgeLabels(labels).map((label) => (
          <span key={label}>{label}</span>
        ))}
      </div>
    </div>
  );
}
