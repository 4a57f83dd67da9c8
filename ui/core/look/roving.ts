export type RovingAxis = "horizontal" | "vertical" | "both";

const STEPS: Record<string, { axis: RovingAxis; step: 1 | -1 }> = {
  ArrowRight: { axis: "horizontal", step: 1 },
  ArrowLeft: { axis: "horizontal", step: -1 },
  ArrowDown: { axis: "vertical", step: 1 },
  ArrowUp: { axis: "vertical", step: -1 },
};

/**
 * Where a key moves the focus among the entries of one control: arrows go on to the next enabled entry and round at the
 * ends, Home and End to the outermost. Null for any other key, and when nothing is enabled.
 */
export function rovingTarget(
  key: string,
  index: number,
  disabled: readonly boolean[],
  axis: RovingAxis = "horizontal",
): number | null {
  const enabled = disabled.flatMap((off, at) => (off ? [] : [at]));
  if (enabled.length === 0) return null;
  const first = enabled[0] ?? null;
  const last = enabled.at(-1) ?? null;
  if (key === "Home") return first;
  if (key === "End") return last;
  const move = STEPS[key];
  if (!move || (axis !== "both" && move.axis !== axis)) return null;
  if (move.step === 1) return enabled.find((at) => at > index) ?? first;
  return enabled.findLast((at) => at < index) ?? last;
}
