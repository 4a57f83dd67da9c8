import { chartTop } from "./chart-scale";

export const LINE_WIDTH = 300;
export const LINE_HEIGHT = 100;

/** The points of a line through all values, from one edge of the drawing to the other. */
export function linePoints(values: readonly number[]): string[] {
  const top = chartTop(values);
  const steps = Math.max(1, values.length - 1);
  return values.map((value, place) => {
    const x = (place / steps) * LINE_WIDTH;
    const y = LINE_HEIGHT - (value / top) * LINE_HEIGHT;
    return `${x.toFixed(1)},${y.toFixed(1)}`;
  });
}
