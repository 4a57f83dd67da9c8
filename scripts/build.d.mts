/**
 * Bundles the program that hosts an agent into `outDir`, or dist/harness without one.
 */
export function buildHarness(outDir?: string): Promise<void>;
