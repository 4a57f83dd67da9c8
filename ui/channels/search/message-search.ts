/*
 * Searches messages over all channels through one endpoint. A request becomes a path with cleaned
 * parameters, is fetched with a timeout, and ends as one of four outcomes, so callers handle
 * failures as values. The exception is the caller's own abort, which is thrown on. With nothing to
 * search for, the request is rejected without going out.
 */
import { cutText, fetchWithTimeout } from "@core";
import { type MessageSearchPage, parseSearchPage, searchSlug } from "./search-hit";

const MAX_QUERY = 500;
const PAGE_SIZE = 20;
const MAX_PAGE_SIZE = 50;
const TIMEOUT_MS = 15_000;
const AUTHOR_TYPES: readonly string[] = ["user", "agent", "system"];

/** Below this the search overlay does not ask the engine for messages. */
export const MIN_PALETTE_MESSAGE_QUERY = 2;
export const SEARCH_UNAVAILABLE_TEXT = "Cross-channel message search is not available yet.";

export interface MessageSearchRequest {
  q: string;
  /** A slug, with or without "#". */
  channel?: string;
  authorType?: string;
  limit?: number;
  cursor?: string | null;
}

export type MessageSearchOutcome =
  | { kind: "ok"; page: MessageSearchPage }
  /** The engine has no search over all channels. */
  | { kind: "unavailable" }
  | { kind: "rejected" }
  | { kind: "error" };

/**
 * A run of control characters becomes one space, so "a\n\tb" gives "a b". The second trim removes
 * a space that the cut may have left at the end.
 */
export const sanitizeSearchQuery = (text: string | null | undefined): string =>
  cutText((text ?? "").replace(/[\0-\x1f\x7f]+/g, " ").trim(), MAX_QUERY).trim();

/**
 * Rounds down and caps: 7.9 gives 7 and 80 gives 50. For 0, -3 or NaN the comparison fails and the
 * default 20 is used.
 */
function pageSize(limit = PAGE_SIZE): number {
  const size = Math.floor(limit);
  return size >= 1 ? Math.min(size, MAX_PAGE_SIZE) : PAGE_SIZE;
}

/** Null when there is nothing to search for. */
export function buildMessageSearchUrl({ q, channel, authorType, limit, cursor }: MessageSearchRequest): string | null {
  const query = sanitizeSearchQuery(q);
  if (!query) return null;
  // "#lab" becomes "lab"; a channel that is absent or does not fit the pattern adds no parameter.
  const slug = searchSlug.safeParse(channel?.replace(/^#/, "")).data;
  const wanted = new URLSearchParams({
    q: query,
    ...(slug && { channel: slug }),
    ...(authorType && AUTHOR_TYPES.includes(authorType) && { author_type: authorType }),
    limit: String(pageSize(limit)),
    ...(cursor && { cursor }),
  });
  return `/api/me/search/messages?${wanted}`;
}

/** Rejects only when the caller has called it off. */
export async function searchMessagesAcrossChannels(
  request: MessageSearchRequest,
  signal?: AbortSignal,
): Promise<MessageSearchOutcome> {
  const path = buildMessageSearchUrl(request);
  if (!path) return { kind: "rejected" };
  try {
    const response = await fetchWithTimeout(path, { signal, timeout: TIMEOUT_MS });
    if (response.status === 404 || response.status === 405) return { kind: "unavailable" };
    if (response.status === 400) return { kind: "rejected" };
    const page = response.ok ? parseSearchPage(await response.json()) : null;
    return page ? { kind: "ok", page } : { kind: "error" };
  } catch (failure) {
    // The signal tells the caller's abort from a timeout, a network failure or a body that is not
    // JSON, which all end as "error".
    if (signal?.aborted) throw failure;
    return { kind: "error" };
  }
}
