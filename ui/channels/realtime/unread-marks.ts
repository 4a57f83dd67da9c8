/*
 * Reads and changes the mark that makes a channel unread from a certain message on, and works it
 * into the unread counts. Requests go to the engine through a `send` that can be replaced, and
 * report failure as false or null. The functions on counts return new objects, and a window event
 * carries a change to whoever listens.
 */
import { bridge, fetchWithTimeout, safePath } from "@core";

/** From which message on the user marked a channel unread. */
export interface MarkedUnread {
  messageId: string;
  /** Empty when the engine gave none. */
  markedAt: string;
}

export interface ChannelUnreadState {
  unreads?: Record<string, number>;
  markedUnread?: unknown;
}

/** `marked` is false when the channel was read again. */
export interface ChannelUnreadChange {
  slug: string;
  marked: boolean;
}

export const CHANNEL_UNREAD_CHANGED_EVENT = "qor:channel-unread-changed";

type Fetch = (path: string, init?: RequestInit) => Promise<Response>;
type Counts = Record<string, number>;

/**
 * A rejected request and an answer outside the 2xx range both become false, so callers need no
 * catch for either.
 */
const succeeds = (request: Promise<Response>): Promise<boolean> =>
  request.then(
    (response) => response.ok,
    () => false,
  );

export function setMarkedUnreadFrom(slug: string, messageId: string, send: Fetch = fetchWithTimeout): Promise<boolean> {
  return succeeds(
    send(safePath`/api/channels/${slug}/read-state`, {
      method: "PUT",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ markedUnreadFromMessageId: messageId }),
    }),
  );
}

export async function markChannelActivityRead(slug: string, send: Fetch = fetchWithTimeout): Promise<boolean> {
  const isRead = await succeeds(send(safePath`/api/channels/${slug}/activity/mark-read`, { method: "POST" }));
  // The host counts for tray and taskbar, and asks the engine anew.
  if (isRead) void bridge()?.markRead?.(slug);
  return isRead;
}

/** Null without a mark, and when the engine could not be asked. */
export async function fetchMarkedUnread(slug: string, send: Fetch = fetchWithTimeout): Promise<MarkedUnread | null> {
  try {
    const response = await send("/api/channels/me/channel-unreads");
    if (!response.ok) return null;
    const state: ChannelUnreadState = await response.json();
    // A body that is not JSON lands in the catch as well, and reads like a channel without a mark.
    return parseMarkedUnread(state.markedUnread)[slug] ?? null;
  } catch {
    return null;
  }
}

/**
 * Checks entry by entry: a malformed one is left out and the others stay. `{ a: { messageId: "m1"
 * }, b: { messageId: "" } }` gives just `a`, with an empty `markedAt`.
 */
export function parseMarkedUnread(value: unknown): Record<string, MarkedUnread> {
  if (typeof value !== "object" || value === null) return {};
  const marks = Object.entries(value).flatMap(([slug, entry]: [string, unknown]) => {
    if (typeof entry !== "object" || entry === null || !("messageId" in entry)) return [];
    const { messageId } = entry;
    if (typeof messageId !== "string" || !messageId) return [];
    const markedAt = "markedAt" in entry && typeof entry.markedAt === "string" ? entry.markedAt : "";
    return [[slug, { messageId, markedAt }] as const];
  });
  return Object.fromEntries(marks);
}

/**
 * A missing count or 0 becomes 1, while 4 stays 4.
 */
const atLeastOne = (counts: Counts, slug: string): Counts => ({ ...counts, [slug]: Math.max(1, counts[slug] ?? 0) });

/** A channel that is marked unread counts at least one. */
export function mergeMarkedUnread(counts: Counts | null | undefined, marked: Record<string, MarkedUnread>): Counts {
  // The copy keeps the caller's counts unchanged and turns null into an empty object.
  return Object.keys(marked).reduce(atLeastOne, { ...counts });
}

export function applyMarkedUnreadChange(counts: Counts, { slug, marked }: ChannelUnreadChange): Counts {
  if (marked) return atLeastOne(counts, slug);
  // The channel's key is taken out altogether, not set to 0.
  const { [slug]: _read, ...rest } = counts;
  return rest;
}

export function emitChannelUnreadChanged(detail: ChannelUnreadChange): void {
  window.dispatchEvent(new CustomEvent(CHANNEL_UNREAD_CHANGED_EVENT, { detail }));
}
