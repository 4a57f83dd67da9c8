import { fetchWithTimeout, type RequestOptions, userHeaders } from "../session";

/** A request with a JSON body in the user's name, for callers that read the answer themselves. */
export const userJsonFetch = (path: string, options: RequestOptions = {}): Promise<Response> =>
  fetchWithTimeout(path, { ...options, headers: { ...userHeaders(), "Content-Type": "application/json" } });
