import type { UserData } from "../../shared/bridge";
import { netFetch } from "../egress";
import { ENGINE_URL } from "../engine-url";

export type EngineRecord = Record<string, unknown>;

/** The time allowed covers the reading of the answer's body too. */
export function postToEngine(path: string, body: EngineRecord, timeoutMs: number): Promise<Response> {
  return netFetch(ENGINE_URL + path, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(timeoutMs),
  });
}

export async function readRecord(response: Response): Promise<EngineRecord> {
  const body: unknown = await response.json();
  return isRecord(body) ? body : {};
}

/** For answers that may come as a proxy's error page: what is not JSON says nothing, but a broken connection still raises. */
export async function readRecordOrNothing(response: Response): Promise<EngineRecord> {
  const text = await response.text();
  try {
    const body: unknown = JSON.parse(text);
    return isRecord(body) ? body : {};
  } catch {
    return {};
  }
}

export function isRecord(value: unknown): value is EngineRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The engine's user record is kept and handed on whole; the host checks the few fields that it reads where it reads them. */
export function isUser(value: unknown): value is UserData {
  return isRecord(value);
}

export function textOr(value: unknown, fallback: string): string {
  return typeof value === "string" && value ? value : fallback;
}
