import type { FlowStep } from "./flow-step";

/** Changes where branches lead. `position` is that of the step that has them. */
const retarget = (steps: readonly FlowStep[], change: (target: number, position: number) => number): FlowStep[] =>
  steps.map((step, position) =>
    step.branches
      ? { ...step, branches: step.branches.map((branch) => ({ ...branch, target: change(branch.target, position) })) }
      : step,
  );

/** Lets a step and its neighbour change places; branches keep leading to the same steps. */
export function moveStep(steps: readonly FlowStep[], from: number, direction: -1 | 1): readonly FlowStep[] {
  const to = from + direction;
  const [moved, neighbour] = [steps[from], steps[to]];
  if (!moved || !neighbour) return steps;
  const swapped = steps.with(from, neighbour).with(to, moved);
  return retarget(swapped, (target, position) => {
    if (target === from) return to;
    if (target === to) return from;
    // The last step's branches lead on, to whatever follows. Further up, something does.
    return target < steps.length ? target : position + 1;
  });
}

/** Branches to the step that goes lead to the one after it. */
export function deleteStep(steps: readonly FlowStep[], deleted: number): readonly FlowStep[] {
  const left = steps.filter((_, position) => position !== deleted);
  return retarget(left, (target, position) => {
    if (target !== deleted) return target > deleted ? target - 1 : target;
    const next = Math.min(deleted, left.length - 1);
    // A step that leads to itself would ask the same for as long as the run may go on.
    return next === position ? position + 1 : next;
  });
}
