/*
 * Draws the values as a line with a fading area beneath it, inside the shared chart frame. Both
 * shapes use the same points.
 */
import { useId } from "react";
import { Chart, type ChartProps } from "./chart";
import { LINE_HEIGHT, LINE_WIDTH, linePoints } from "./line-path";

export function LineChart({ values, labels }: ChartProps) {
  // Gradient ids count for the whole document, so each chart needs its own.
  const fade = useId();
  const points = linePoints(values);
  // The area drops from here to the ground before it closes.
  const lastX = points.at(-1)?.split(",")[0];
  return (
    <Chart values={values} labels={labels}>
      {points.length > 0 && (
        <svg viewBox={`0 0 ${LINE_WIDTH} ${LINE_HEIGHT}`} preserveAspectRatio="none" aria-hidden="true">
          <linearGradient id={fade} x1="0" y1="0" x2="0" y2="1">
            <stop offset="0" stopColor="currentColor" stopOpacity=".3" />
            <stop offset="1" stopColor="currentColor" stopOpacity="0" />
          </linearGradient>
          <path d={`M0,${LINE_HEIGHT}L${points.join("L")}L${lastX},${LINE_HEIGHT}Z`} fill={`url(#${fade})`} />
          <polyline className="chart-line" points={points.join(" ")} />
        </svg>
      )}
    </Chart>
  );
}
