import { messageOf } from "@shared/message-of";
import { fetchWithTimeout, type RequestOptions } from "./fetch-with-timeout";

/** A request that was refused or not answered; `message` is for the user. */
export class RequestError extends Error {
  override readonly name = "RequestError";

  constructor(
    message: string,
    /** Absent without an answer. */
    readonly status?: number,
    readonly body?: unknown,
  ) {
    super(message);
  }
}

/** Whether the engine has answered, so that nothing was done; without an answer it may have been. */
export const wasAnswered = (failure: unknown): failure is RequestError & { status: number } =>
  failure instanceof RequestError && failure.status !== undefined;

export interface JsonRequest<T> extends RequestOptions {
  /** Sent as JSON, in place of `body`. */
  json?: unknown;
  /** The failure's text, where the action has one of its own. */
  failure?: string;
  /** Said when no answer came. */
  unanswered?: string;
  /** Said of a refusal that gives no reason. */
  otherwise?: string;
  /** What a refusal says to the user, where the action has words of its own for it. */
  refusal?: (status: number, body: unknown) => string | undefined;
  /** Checks the answer at the door; raises when it is not what was asked for. */
  parse?: (answer: unknown) => T;
}

async function readJson(response: Response): Promise<unknown> {
  const text = await response.text();
  return text ? JSON.parse(text) : {};
}

/** Said of a refusal for which nobody has given a reason. */
export const statusText = (status: number): string =>
  status === 403 ? "You are not allowed to do this." : `HTTP ${status}`;

/** Said where the first try of a request that makes something is not answered yet. */
export const STILL_RUNNING_TEXT = "Your previous request is still running. Wait for its reply before retrying.";

function refusalText(path: string, status: number, body: unknown, otherwise = statusText(status)): string {
  if (status === 401 && path.startsWith("/api/admin/")) {
    return "Admin session expired — re-enter the admin secret to continue.";
  }
  const error = typeof body === "object" && body !== null && "error" in body ? body.error : null;
  if (error === "idempotency_in_progress") return STILL_RUNNING_TEXT;
  return typeof error === "string" && error ? error : otherwise;
}

/**
 * Asks the engine for JSON. Only a 2xx answer succeeds, so a refused change never looks done and a refused list never
 * looks empty; to delete what is already gone succeeds as well.
 */
export async function requestJson<T>(
  path: string,
  options: JsonRequest<T> & { parse: (answer: unknown) => T },
): Promise<T>;
export async function requestJson(path: string, options?: JsonRequest<unknown>): Promise<unknown>;
export async function requestJson<T>(path: string, options: JsonRequest<T> = {}): Promise<unknown> {
  const { json, failure, unanswered = failure, otherwise, refusal, parse, ...init } = options;
  if (json !== undefined) {
    init.headers = { ...Object.fromEntries(new Headers(init.headers)), "content-type": "application/json" };
    init.body = JSON.stringify(json);
  }

  let response: Response;
  try {
    response = await fetchWithTimeout(path, init);
  } catch (error) {
    throw new RequestError(unanswered ?? messageOf(error));
  }

  const { status } = response;
  const method = init.method?.toUpperCase() ?? "GET";
  const gone = status === 404 && method === "DELETE";
  if (!response.ok && !gone) {
    const body = await readJson(response).catch(() => null);
    const text = failure ?? refusal?.(status, body) ?? refusalText(path, status, body, otherwise);
    throw new RequestError(text, status, body);
  }
  try {
    const answer = gone ? {} : await readJson(response);
    return parse ? parse(answer) : answer;
  } catch {
    // A change whose answer nobody reads is done by its status; to send it again could do it twice.
    if (!parse && method !== "GET") return {};
    throw new RequestError(failure ?? "The server's answer could not be read. Please retry.", status);
  }
}
