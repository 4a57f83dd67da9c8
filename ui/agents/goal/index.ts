export * from "./goal-banner";
export { GoalLoop, goalStatusText } from "./goal-loop";
