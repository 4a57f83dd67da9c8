export interface ChartScale {
  min: number;
  max: number;
  ticks: number[];
}

const INTERVALS = 4;
const STEPS = [1, 2, 2.5, 5, 10];

const rounded = (value: number) => Number(value.toFixed(10));

/**
 * The vertical scale of a chart: round numbers around 0 and all values. Null for numbers so large or so small that no
 * scale can be drawn. `leastStep` is 1 for what comes in whole pieces.
 */
export function chartScale(values: readonly number[], leastStep = 0): ChartScale | null {
  const low = Math.min(0, ...values);
  const high = Math.max(0, ...values);
  const top = high === low ? low + 1 : high;
  const rawStep = (top - low) / INTERVALS;
  const magnitude = 10 ** Math.floor(Math.log10(rawStep));
  const step = Math.max(leastStep, magnitude * (STEPS.find((factor) => factor * magnitude >= rawStep) ?? 10));
  const min = Math.floor(low / step) * step;
  const max = Math.ceil(top / step) * step;
  if (![min, max, max - min, step].every(Number.isFinite) || step === 0) return null;
  const count = Math.round((max - min) / step);
  return { min, max, ticks: Array.from({ length: count + 1 }, (_, index) => rounded(min + index * step)) };
}
