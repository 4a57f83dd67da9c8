import { isRecord } from "../../shared/is-record";
import { discardBody } from "../egress/discard-body";
import { type FetchGuard, netFetch } from "../egress/egress";
import { retryAfterFromResponse } from "./reconnect-backoff";

export type StreamEvent = Record<string, unknown>;

export interface StreamRequest {
  url: string;
  token: string;
  guard?: FetchGuard;
}

/** What an event means for the stream that brought it. */
export type EventVerdict = "continue" | "finished" | "reopen";

/** How an attempt to read a stream ended; a broken connection raises instead. */
export type StreamEnd =
  | { kind: "finished" | "reopen" | "body-ended" }
  /** The server is there but cannot serve now. */
  | { kind: "busy"; status: number; retryAfterMs: number | null }
  | { kind: "refused"; status: number };

export interface StreamListener {
  /** Called for every piece of data, comments included. */
  onData(): void;
  onEvent(event: StreamEvent): EventVerdict;
}

export async function readEventStream(
  { url, token, guard }: StreamRequest,
  listener: StreamListener,
  signal: AbortSignal,
): Promise<StreamEnd> {
  const headers = {
    Accept: "text/event-stream",
    // Whoever compresses on the way would hold events back until there are enough of them.
    "Accept-Encoding": "identity",
    Authorization: `Bearer ${token}`,
  };
  const response = await netFetch(url, { headers, signal }, guard);
  const { status, body } = response;
  if (!response.ok || !body) {
    discardBody(response);
    if (status !== 429 && status !== 503) return { kind: "refused", status };
    return { kind: "busy", status, retryAfterMs: retryAfterFromResponse(response) };
  }

  let buffer = "";
  const decoder = new TextDecoder();
  // Leaving the loop cancels the body.
  for await (const chunk of body) {
    if (signal.aborted) break;
    listener.onData();
    buffer += decoder.decode(chunk, { stream: true });
    const frames = buffer.split("\n\n");
    buffer = frames.pop() ?? "";
    for (const event of frames.map(eventOf)) {
      const verdict = event ? listener.onEvent(event) : "continue";
      if (verdict !== "continue") return { kind: verdict };
    }
  }
  return { kind: "body-ended" };
}

/** Null for comments and for data that is no JSON object. */
function eventOf(frame: string): StreamEvent | null {
  const data = frame.split("\n").find((line) => line.startsWith("data:"));
  if (!data) return null;
  try {
    const event: unknown = JSON.parse(data.slice("data:".length));
    return isRecord(event) ? event : null;
  } catch {
    return null;
  }
}

/** The engine ends long streams from time to time and says so. */
export function asksToReopen(event: StreamEvent): boolean {
  return event.type === "heartbeat" && !!event.reconnect;
}
