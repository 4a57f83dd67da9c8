import { formatCompactNumber } from "../compact-number";

/** Never 0, so that days without any activity lie on the ground. */
export const chartTop = (values: readonly number[]): number => Math.max(1, ...values);

/** From top to bottom. */
export const heightLabels = (top: number): string[] => [
  formatCompactNumber(top),
  formatCompactNumber(Math.round(top / 2)),
  "0",
];

/** The first, the middle and the last; each once. */
export function edgeLabels(labels: readonly string[]): string[] {
  const places = new Set([0, Math.floor(labels.length / 2), labels.length - 1]);
  return [...places].flatMap((place) => labels[place] ?? []);
}
