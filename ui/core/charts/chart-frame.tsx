/*
 * Lays out a caption, axis units and a legend around a drawing, and repeats all its values in a
 * table. The drawing comes in as `children` and may be absent, in which case the rest still
 * stands.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../look/merge-class-names";
import "./chart.css";

export interface ChartFrameProps {
  /**
   * Also names the table of values when there is no `label`.
   */
  title?: string;
  /** Names the drawing where its title says too little. */
  label?: string;
  xLabel?: string;
  yLabel?: string;
  /** For charts of several series. */
  isTall?: boolean;
  /**
   * An empty list leaves the legend out.
   */
  legend: readonly { name: string; className: string }[];
  /** All values once more, for those who cannot see the drawing. */
  columns: readonly string[];
  /**
   * The first text of a row is its heading, the others follow the order of `columns`: under
   * `["Cost"]` a row reads `["Mon", "12"]`.
   */
  rows: readonly (readonly string[])[];
  children: ReactNode;
}

/**
 * With 15 entries the legend shows 12 and "+3 more".
 */
const LEGEND_ITEMS = 12;

/** What stands around every drawing. It keeps the room until that is there. */
export function ChartFrame(props: ChartFrameProps) {
  const { title, label, xLabel, yLabel, isTall, legend, columns, rows, children } = props;
  // Zero or negative for a legend that fits, hence the check before it is shown.
  const rest = legend.length - LEGEND_ITEMS;
  return (
    <figure className={mergeClassNames("chart", isTall && "tall")}>
      {title && <figcaption>{title}</figcaption>}
      {yLabel && <div className="chart-unit">{yLabel}</div>}
      <div className="chart-plot">{children}</div>
      {xLabel && <div className="chart-unit x">{xLabel}</div>}
      {legend.length > 0 && (
        <div className="chart-legend">
          {legend.slice(0, LEGEND_ITEMS).map(({ name, className }, place) => (
            <span className="chart-series" key={place}>
              <span className={`dot ${className}`} />
              <span className="cut" title={name}>
                {name}
              </span>
            </span>
          ))}
          {rest > 0 && <span>{`+${rest} more`}</span>}
        </div>
      )}
      <div className="chart-values">
        <table aria-label={label ?? title}>
          <thead>
            <tr>
              <td />
              {columns.map((name, place) => (
                <th key={place}>{name}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map(([head, ...cells], row) => (
              <tr key={row}>
                <th scope="row">{head}</th>
                {cells.map((text, place) => (
                  <td key={place}>{text}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </figure>
  );
}
