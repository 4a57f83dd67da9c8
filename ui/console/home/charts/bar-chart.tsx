/*
 * Draws one bar per value inside the shared chart frame. Heights are percentages of the top value:
 * 2 and 8 give 25% and 100%.
 */
import { Chart, type ChartProps } from "./chart";
import { chartTop } from "./chart-scale";

export function BarChart({ values, labels }: ChartProps) {
  const top = chartTop(values);
  return (
    <Chart values={values} labels={labels}>
      <div className="chart-bars">
        {values.map((value, place) => (
          <span key={place} title={`${labels[place] ?? ""}: ${value}`}>
            <span className="chart-bar" style={{ height: `${(value / top) * 100}%` }} />
          </span>
        ))}
      </div>
    </Chart>
  );
}
