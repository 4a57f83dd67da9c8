/*
 * Sends requests to the task boards and lets through only answers whose context has been accepted.
 * crewlineFetch first drops the context of another user, notes the connection that asks, and
 * refuses changes while a warning stands. Then it goes through the engine or straight to the
 * configured address, and checkCrewlineResponse turns the answer into a parsed body or an error.
 * Failures on the direct way are reworded by directError, those through the engine by
 * readableError.
 */
import { fetchWithTimeout, readableError, recordOf, textOf } from "@core";
import {
  type CrewlineContext,
  CrewlineContextError,
  checkCrewlineContext,
  currentConnection,
  getCrewlineContextSnapshot,
  resetContextOfOtherUser,
} from "./context";
import { getCrewlineSettings, isCrewlineProxyEnabled, moveOldToken } from "./settings";

const TIMEOUT_MS = 20_000;
const PROBE_TIMEOUT_MS = 8000;
const MAX_DETAIL = 180;

export interface CrewlineRequest {
  method?: string;
  headers?: Record<string, string>;
  /** JSON text. */
  body?: string;
  /** Milliseconds until the whole answer must be there. */
  timeout?: number;
}

/** What the service has refused. */
export class CrewlineServiceError extends Error {
  override readonly name = "CrewlineServiceError";

  constructor(
    message: string,
    readonly status: number,
    readonly serverCode: string | undefined,
    readonly method: string,
    readonly path: string,
    readonly context: CrewlineContext | null,
  ) {
    super(message);
  }
}

/**
 * False for timeouts, network failures and context errors, since these carry no status from the
 * service.
 */
export const refusedWith = (error: unknown, ...statuses: readonly number[]): boolean =>
  error instanceof CrewlineServiceError && statuses.includes(error.status);

/**
 * Text that isn't JSON gives undefined instead of throwing, so a refusal with a plain page as its
 * body still becomes a CrewlineServiceError with its status.
 */
function parseJson(text: string): unknown {
  try {
    return text ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}

function refusal(response: Response, text: string, body: unknown, method: string, path: string): CrewlineServiceError {
  const fields = recordOf(body);
  const error = recordOf(fields["error"]);
  // From the most exact to the least: the error as a text, its message, the message of the body,
  // and at last the raw text. A 404 "Not Found" with the message "No such task" reads "Crewline
  // API 404 Not Found — No such task".
  const detail = textOf(fields["error"]) ?? textOf(error["message"]) ?? textOf(fields["message"]) ?? text;
  const status = `Crewline API ${response.status} ${response.statusText}`.trim();
  const message = detail ? `${status} — ${detail.slice(0, MAX_DETAIL)}` : status;
  const code = textOf(error["code"]) ?? textOf(fields["code"]);
  // The context is that of the last accepted answer, not one read from this refusal.
  return new CrewlineServiceError(message, response.status, code, method, path, getCrewlineContextSnapshot().context);
}

/** Reads an answer. Only a 2xx that belongs to this user's workspace succeeds. */
export async function checkCrewlineResponse(
  response: Response,
  path: string,
  method: string,
  asking = currentConnection(),
): Promise<unknown> {
  // Half a list must not pass for an empty one.
  const text = response.ok ? await response.text() : await response.text().catch(() => "");
  const body = parseJson(text);
  // Thrown before the context is checked, so a refusal neither replaces the known context nor
  // raises a warning.
  if (!response.ok) throw refusal(response, text, body, method, path);
  const violation = checkCrewlineContext(body, response, isCrewlineProxyEnabled(), asking);
  if (violation) throw violation;
  return body;
}

/**
 * Names only two cases: an abort, which here comes from the timer, and a TypeError, with which
 * fetch reports that it got no answer. Refusals and context errors pass through unchanged, so that
 * callers can still tell them apart.
 */
function directError(error: unknown, timeout: number, method: string, path: string): unknown {
  if (recordOf(error)["name"] === "AbortError" || (error instanceof DOMException && error.name === "AbortError")) {
    const seconds = Math.round(timeout / 1000);
    return new Error(
      `Crewline API timed out after ${seconds}s (${method} ${path}). Your request may not have been received. Please retry.`,
    );
  }
  if (!(error instanceof TypeError)) return error;
  return new Error(
    `Crewline API network error (${method} ${path}) — could not reach the server. Check your connection and retry.`,
  );
}

/** The one way to the task boards: through the engine, or to a service that the user has named. */
export async function crewlineFetch(path: string, options: CrewlineRequest = {}): Promise<unknown> {
  // Must come before the connection is taken, or a new user's request would be judged by the
  // context of the one before.
  resetContextOfOtherUser();
  // Taken before the first `await`: a reset in the meantime replaces the current connection, but
  // not the one that this answer is checked against.
  const asking = currentConnection();
  const { body, timeout = TIMEOUT_MS } = options;
  const method = (options.method ?? "GET").toUpperCase();
  // Its answer would be refused though the change was made.
  const { warning } = getCrewlineContextSnapshot();
  // A GET still goes out, but its answer is refused with the same warning until the context is
  // reset.
  if (warning && method !== "GET") throw new CrewlineContextError(warning);

  const isProxied = isCrewlineProxyEnabled();
  const { baseUrl } = getCrewlineSettings();
  if (!isProxied && !baseUrl) throw new Error("Crewline API is not configured. Set the base URL + token first.");
  // Awaited before the timer starts, so it doesn't use up the request's time.
  if (!isProxied) await moveOldToken();
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), timeout);
  // The caller's headers come last and can replace the content type.
  const init = {
    method,
    body,
    headers: { "Content-Type": "application/json", ...options.headers },
    signal: controller.signal,
  };
  try {
    // What brings nothing, such as "watch", makes nothing: after its opposite it is to be done again.
    const makesOne = method === "POST" && body !== "{}";
    // The path is appended as it is, so it must begin with a slash: "/boards" becomes
    // "/api/crewline/boards".
    const response = await (isProxied
      ? fetchWithTimeout(`/api/crewline${path}`, { ...init, timeout, makesOne })
      : fetch(baseUrl + path, init));
    // The `await` is needed: without it `finally` would stop the timer while the body is still
    // being read, and a failure there would miss the `catch`.
    return await checkCrewlineResponse(response, path, method, asking);
  } catch (error) {
    throw isProxied ? readableError(error, timeout) : directError(error, timeout, method, path);
  } finally {
    clearTimeout(timer);
  }
}

/** Whether the boards answer. */
export const probeCrewline = (): Promise<boolean> =>
  crewlineFetch("/boards", { timeout: PROBE_TIMEOUT_MS }).then(
    () => true,
    () => false,
  );
