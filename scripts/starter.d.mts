/**
 * Types the check for a living process and the watch over a script's starters.
 */
export function isRunning(pid: number): boolean;
export function whenStarterEnds(call: () => void): Promise<number[]>;
