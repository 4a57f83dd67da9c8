import type { FlowEdge } from "./flow";

const yes = ["true", "yes", "met"];
const no = ["false", "no", "not-met", "not_met"];

const labelOf = ({ label = "" }: FlowEdge) => label.trim().toLowerCase();

/** Whether an arrow is followed when its step came to a verdict: a branch by its name, or yes or no. */
export function isFollowed(edge: FlowEdge, all: FlowEdge[], verdict: string | boolean): boolean {
  const label = labelOf(edge);
  if (!label || (label === "next" && all.length === 1)) return true;
  if (typeof verdict === "string") return label === verdict.trim().toLowerCase();
  return (verdict ? yes : no).includes(label);
}
