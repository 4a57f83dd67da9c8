/**
 * Makes ids for steps and nodes from a random UUID, or from the clock and random digits where
 * randomUUID is missing.
 */
const randomDigits = (count: number) =>
  Math.random()
    .toString(36)
    .slice(2, 2 + count);

const uuid = () => globalThis.crypto?.randomUUID?.();
const now = () => Date.now().toString(36);

export const newFlowStepId = (): string => `step-${uuid() ?? `${now()}-${randomDigits(8)}`}`;

export const newDagNodeId = (type: string): string => `${type}_${uuid()?.slice(0, 8) ?? `${now()}${randomDigits(4)}`}`;
