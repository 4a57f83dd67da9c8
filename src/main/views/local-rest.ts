import type { LocalRestResult } from "../../shared/bridge";
import { isRecord } from "../../shared/is-record";
import { messageOf } from "../../shared/message-of";
import { discardBody } from "../egress/discard-body";
import { netFetch } from "../egress/egress";

/** What the two proxies to a tool's own interface share: pages say what they want, the host alone says where it goes. */

export type RestFailure = { ok: false; code: string; error: string; status?: number };

export const refuse = (code: string, error: string, status?: number): RestFailure => ({
  ok: false,
  code,
  error,
  ...(status !== undefined && { status }),
});

export const hasControlCharacter = (text: string): boolean =>
  [...text].some((letter) => letter < " " || letter === "\x7f");

export interface RestWords {
  timeout: string;
  unreachable: string;
  redirect: string;
  tooLarge: string;
  malformed: string;
}

export interface RestLimits {
  timeoutMs: number;
  maxBytes: number;
}

/** Null when more came than is allowed: the rest is never read. */
async function readCapped(response: Response, maxBytes: number): Promise<string | null> {
  const parts: Uint8Array[] = [];
  let size = 0;
  if (!response.body) return "";
  for await (const part of response.body) {
    size += part.byteLength;
    // Leaving the loop ends the transfer.
    if (size > maxBytes) return null;
    parts.push(part);
  }
  return Buffer.concat(parts).toString("utf8");
}

export interface Fetched {
  status: number;
  isOk: boolean;
  body: unknown;
}

/**
 * Sends one request that carries a credential. It follows no redirect, since that could take the credential elsewhere, and
 * the time allowed covers the reading too. `refused` may judge the status before anything is read.
 */
export async function fetchLocalRest(
  url: string,
  options: RequestInit,
  { timeoutMs, maxBytes }: RestLimits,
  words: RestWords,
  refused: (status: number) => RestFailure | null = () => null,
): Promise<Fetched | RestFailure> {
  const signal = AbortSignal.timeout(timeoutMs);
  let response: Response;
  try {
    response = await netFetch(url, { ...options, redirect: "manual", signal });
  } catch {
    return signal.aborted ? refuse("timeout", words.timeout) : refuse("unreachable", words.unreachable);
  }
  const { status, ok } = response;
  const refusal =
    status === 0 || (status >= 300 && status < 400) ? refuse("bad-upstream", words.redirect) : refused(status);
  if (refusal) {
    discardBody(response);
    return refusal;
  }
  const text = await readCapped(response, maxBytes).catch(() => null);
  if (text === null) return refuse("bad-upstream", words.tooLarge);
  try {
    return { status, isOk: ok, body: text ? JSON.parse(text) : null };
  } catch {
    return refuse("bad-upstream", words.malformed);
  }
}

/** A text that the service gave as the reason, or the status. */
export const reasonOf = (given: unknown, status: number): string =>
  given ? String(isRecord(given) ? JSON.stringify(given) : given).slice(0, 200) : `HTTP ${status}`;

/** A fault of the proxy itself is told without its insides. */
export async function guarded(work: () => Promise<LocalRestResult>): Promise<LocalRestResult> {
  try {
    return await work();
  } catch (error) {
    const message = messageOf(error);
    return refuse("error", message ? `Bridge error: ${message.slice(0, 160)}` : "Bridge error.");
  }
}
