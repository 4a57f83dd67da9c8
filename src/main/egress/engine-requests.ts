import { isRecord, type UnknownRecord } from "../../shared/is-record";
import { netFetch } from "./egress";
import { ENGINE_URL } from "./engine-url";

/** The time allowed covers the reading of the answer's body too. */
export function postToEngine(path: string, body: UnknownRecord, timeoutMs: number): Promise<Response> {
  return netFetch(ENGINE_URL + path, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(timeoutMs),
  });
}

export async function readRecord(response: Response): Promise<UnknownRecord> {
  const body: unknown = await response.json().catch((error: unknown) => {
    // A proxy's error page: what the parser says of it helps nobody.
    throw error instanceof SyntaxError ? new Error("The server's answer could not be read. Please retry.") : error;
  });
  return isRecord(body) ? body : {};
}

/** For answers that may come as a proxy's error page: what is not JSON says nothing, but a broken connection still raises. */
export async function readRecordOrNothing(response: Response): Promise<UnknownRecord> {
  const text = await response.text();
  try {
    const body: unknown = JSON.parse(text);
    return isRecord(body) ? body : {};
  } catch {
    return {};
  }
}

export function textOr(value: unknown, fallback: string): string {
  return typeof value === "string" && value ? value : fallback;
}
