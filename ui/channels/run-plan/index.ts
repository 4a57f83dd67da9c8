export { RunPlanCard, type RunPlanCardProps } from "./run-plan-card";
export type { LoadRun } from "./use-run";
