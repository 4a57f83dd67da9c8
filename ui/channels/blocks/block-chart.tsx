import { Chart, type ChartSeries, compactNumber, marksOf, Pie, toneAt } from "@core";
import type { ChartBlock, ChartPoint } from "./message-block";

/** A line with more points than these has no dots: they would run into each other. */
const MOST_DOTS = 40;

const shortLabel = ({ x }: ChartPoint) => (typeof x === "number" ? compactNumber(x) : x);

function chartName({ kind, title, series }: ChartBlock): string {
  const points = series.reduce((sum, one) => sum + one.points.length, 0);
  const name = `${kind.charAt(0).toUpperCase()}${kind.slice(1)} chart${title ? `: ${title}` : ""}`;
  return `${name} — ${series.length} series, ${points} points`;
}

/** The points of a series by what they belong to. One that comes again gets a place of its own. */
function placed(points: readonly ChartPoint[]): Map<string, ChartPoint> {
  const seen = new Map<string, number>();
  return new Map(
    points.map((point) => {
      const times = seen.get(String(point.x)) ?? 0;
      seen.set(String(point.x), times + 1);
      return [`${times} ${point.x}`, point];
    }),
  );
}

/** A chart that a message brought as numbers. */
export function BlockChart({ block }: { block: ChartBlock }) {
  const { kind, title, series, x_label: xLabel, y_label: yLabel } = block;
  const frame = { title, label: chartName(block), isTall: true };
  if (kind === "pie") {
    const slices = series.flatMap(({ points }) => points);
    return (
      <div className="blocks-chart">
        <Pie
          {...frame}
          slices={slices.map((point) => ({ label: String(point.x), shortLabel: shortLabel(point), value: point.y }))}
        />
      </div>
    );
  }
  const all = series.map(({ points }) => placed(points));
  const places = new Map(all.flatMap((points) => [...points]));
  const drawn = series.map(
    ({ label, points }, at): ChartSeries => ({
      kind,
      name: label,
      tone: toneAt(at),
      isStraight: true,
      hasDots: points.length <= MOST_DOTS,
      values: [...places.keys()].map((place) => all[at]?.get(place)?.y ?? null),
    }),
  );
  const points = [...places.values()];
  return (
    <div className="blocks-chart">
      <Chart
        {...frame}
        xLabel={xLabel}
        yLabel={yLabel}
        labels={points.map(({ x }) => String(x))}
        marks={marksOf(points.map(shortLabel))}
        series={drawn}
        formatTick={compactNumber}
      />
    </div>
  );
}
