import { adminHeaders } from "./admin-session";
import { type JsonRequest, requestJson } from "./request-json";

/**
 * Asks the engine for what only administrators may, as `requestJson` does. The credential is the user's own, or the host
 * adds the one that the administrator's secret has opened; a page never holds that.
 */
export async function requestAsAdmin<T>(
  path: string,
  options: JsonRequest<T> & { parse: (answer: unknown) => T },
): Promise<T>;
export async function requestAsAdmin(path: string, options?: JsonRequest<unknown>): Promise<unknown>;
export async function requestAsAdmin(path: string, options: JsonRequest<unknown> = {}): Promise<unknown> {
  return requestJson(path, {
    ...options,
    headers: { ...Object.fromEntries(new Headers(options.headers)), ...adminHeaders() },
  });
}
