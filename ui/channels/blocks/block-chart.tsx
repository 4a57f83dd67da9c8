import type { ReactNode } from "react";
import {
  barOf,
  CHART_BOX,
  compactNumber,
  exactNumber,
  hasDots,
  linePoints,
  PLOT,
  type Plot,
  plotOf,
  pointLabel,
  slicesOf,
  xLabels,
} from "./chart-layout";
import type { ChartBlock, ChartPoint } from "./message-block";

const SERIES_COLOURS = 6;
const LEGEND_ITEMS = 12;

const colourClass = (index: number) => `series-${(index % SERIES_COLOURS) + 1}`;

const valueText = (label: string, { x, y }: ChartPoint) => `${label} · ${x}: ${exactNumber(y)}`;

function Pie({ points }: { points: ChartPoint[] }) {
  return slicesOf(points).map(({ index, point, share, path }) => (
    <path key={index} className={colourClass(index)} d={path}>
      <title>{`${point.x}: ${exactNumber(point.y)} (${(share * 100).toFixed(1)}%)`}</title>
    </path>
  ));
}

function Grid({ plot }: { plot: Plot }) {
  const right = PLOT.left + PLOT.width;
  const zero = plot.yOf(0);
  return (
    <>
      {plot.scale.ticks.map((tick, index) => (
        <g key={index}>
          <line className="grid-line" x1={PLOT.left} x2={right} y1={plot.yOf(tick)} y2={plot.yOf(tick)} />
          <text className="tick" x={PLOT.left - 6} y={plot.yOf(tick)} textAnchor="end" dominantBaseline="central">
            {compactNumber(tick)}
          </text>
        </g>
      ))}
      <line className="axis-line" x1={PLOT.left} x2={right} y1={zero} y2={zero} />
      {xLabels(plot).map(({ x, text }, index) => (
        <text key={index} className="tick" x={x} y={PLOT.top + PLOT.height + 16} textAnchor="middle">
          {text}
        </text>
      ))}
    </>
  );
}

function Bars({ plot, series }: { plot: Plot; series: ChartBlock["series"] }) {
  return series.map(({ label, points }, index) => (
    <g key={index} className={colourClass(index)}>
      {points.map((point, at) => (
        <rect key={at} {...barOf(plot, point, index, series.length)}>
          <title>{valueText(label, point)}</title>
        </rect>
      ))}
    </g>
  ));
}

function Lines({ plot, series }: { plot: Plot; series: ChartBlock["series"] }) {
  return series.map(({ label, points }, index) => (
    <g key={index} className={colourClass(index)}>
      <polyline points={linePoints(plot, points)} />
      {hasDots(points) &&
        points.map((point, at) => (
          <circle key={at} cx={plot.xOf(point.x)} cy={plot.yOf(point.y)} r={3}>
            <title>{valueText(label, point)}</title>
          </circle>
        ))}
    </g>
  ));
}

function Legend({ labels }: { labels: string[] }) {
  const rest = labels.length - LEGEND_ITEMS;
  return (
    <ul className="blocks-legend">
      {labels.slice(0, LEGEND_ITEMS).map((label, index) => (
        <li key={index}>
          <span className={`dot ${colourClass(index)}`} />
          <span className="cut" title={label}>
            {label}
          </span>
        </li>
      ))}
      {rest > 0 && <li>{`+${rest} more`}</li>}
    </ul>
  );
}

function chartName({ kind, title, series }: ChartBlock): string {
  const points = series.reduce((sum, one) => sum + one.points.length, 0);
  const name = `${kind.charAt(0).toUpperCase()}${kind.slice(1)} chart${title ? `: ${title}` : ""}`;
  return `${name} — ${series.length} series, ${points} points`;
}

/** A chart that a message brought as numbers. */
export function BlockChart({ block }: { block: ChartBlock }) {
  const { kind, title, series, x_label: xLabel, y_label: yLabel } = block;
  const isPie = kind === "pie";
  const piePoints = isPie ? (series[0]?.points ?? []) : [];
  const plot = isPie ? null : plotOf(block);
  let drawing: ReactNode = <Pie points={piePoints} />;
  if (plot) {
    drawing = (
      <>
        <Grid plot={plot} />
        {kind === "bar" ? <Bars plot={plot} series={series} /> : <Lines plot={plot} series={series} />}
      </>
    );
  }
  return (
    <figure className="blocks-chart">
      {title && <figcaption className="strong">{title}</figcaption>}
      {!isPie && yLabel && <div className="meta">{yLabel}</div>}
      <svg viewBox={`0 0 ${CHART_BOX.width} ${CHART_BOX.height}`} role="img" aria-label={chartName(block)}>
        {drawing}
      </svg>
      {!isPie && xLabel && <div className="meta blocks-x-label">{xLabel}</div>}
      {isPie && <Legend labels={piePoints.map((point) => pointLabel(point.x))} />}
      {series.length > 1 && <Legend labels={series.map((one) => one.label)} />}
    </figure>
  );
}
