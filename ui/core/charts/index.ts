export { Chart, type ChartProps, marksOf } from "./chart";
export * from "./chart-numbers";
export * from "./chart-scale";
export { type ChartSeries, type ChartTone, toneAt } from "./chart-series";
export { Pie, type PieProps, type PieSlice } from "./pie";
export * from "./stat-tile";
