export function whenStarterEnds(call: () => void): Promise<void>;
