/** Sends a request to the engine: `fetchWithTimeout`, or what a caller puts in its place. */
export type Fetcher = (path: string, options?: RequestInit) => Promise<Response>;
