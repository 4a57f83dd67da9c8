/** Rules of the player that walks through the orchestrator's steps. `index` may lie behind the last one. */

export const STEP_MS = 1500;

export const clampStep = (index: number, count: number): number => Math.max(0, Math.min(index, count - 1));

/** The step to show when there are more than before: who looks at the newest follows, who looks back is left alone. */
export const stepAfterGrowth = (index: number, before: number, count: number): number =>
  index >= before - 1 ? count - 1 : index;

/** The step at a place on the track, given as a fraction of its width; null where there is nothing to choose. */
export const stepAt = (fraction: number, count: number): number | null =>
  count < 2 ? null : clampStep(Math.round(fraction * (count - 1)), count);

/** How far along the track a step stands, from 0 to 1. */
export const placeOfStep = (index: number, count: number): number => (count < 2 ? 0 : index / (count - 1));
