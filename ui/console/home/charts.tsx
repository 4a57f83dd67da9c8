import { Chart, type ChartSeries } from "@core";
import { formatCompactNumber } from "../dashboard/compact-number";

export interface ChartProps {
  title?: string;
  values: readonly number[];
  /** One for each value. */
  labels: readonly string[];
}

/** The first, the middle and the last. */
const edgeMarks = (labels: readonly string[]) =>
  labels.map((label, place) => ([0, Math.floor(labels.length / 2), labels.length - 1].includes(place) ? label : ""));

function ValueChart({ kind, title, values, labels }: ChartProps & Pick<ChartSeries, "kind">) {
  // Never 0, so that days without any activity lie on the ground.
  const max = Math.max(1, ...values);
  return (
    <Chart
      title={title}
      labels={labels}
      marks={edgeMarks(labels)}
      series={[{ kind, values }]}
      scale={{ min: 0, max, ticks: [0, max / 2, max] }}
      formatTick={(tick) => formatCompactNumber(Math.round(tick))}
    />
  );
}

export const LineChart = (props: ChartProps) => <ValueChart kind="area" {...props} />;
export const BarChart = (props: ChartProps) => <ValueChart kind="bar" {...props} />;
