/**
 * Gives one line a breach; an empty array means none.
 */
export function findStrayStyles(root: string): string[];
