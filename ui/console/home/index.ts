export { BarChart } from "./charts/bar-chart";
export type { ChartProps } from "./charts/chart";
export { LineChart } from "./charts/line-chart";
export * from "./compact-number";
export { ConsoleHome } from "./console-home";
