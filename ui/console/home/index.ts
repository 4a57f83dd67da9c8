export { BarChart, type ChartProps, LineChart } from "./charts";
export { ConsoleHome } from "./console-home";
