export * from "./goal-banner";
export { GoalRunner, goalStatusText } from "./goal-runner";
