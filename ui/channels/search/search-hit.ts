import { cutText } from "@core";
import { z } from "zod";
import { snippetPlainText } from "./matched-text";

const MAX_SNIPPET = 2000;

const id = z.string().regex(/^[A-Za-z0-9_-]{1,64}$/);
const name = z.string().min(1).max(200);

/** A channel's slug, as far as a search accepts and returns it. */
export const searchSlug = z.string().regex(/^[A-Za-z0-9][\w.-]{0,79}$/);

const searchHit = z
  .object({
    sourceType: z.literal("message").optional(),
    messageId: id,
    channelId: z.string().catch(""),
    channelSlug: searchSlug,
    /** The slug, where the engine gives no name. */
    channelName: name.optional().catch(undefined),
    channelType: z.string().catch("channel"),
    threadRootId: id.nullish().transform((root) => root ?? null),
    createdAt: z.string().min(1).max(64),
    rank: z.number().catch(0),
    /** Matched words stand between « and ». */
    snippet: z.string().transform((text) => cutText(text, MAX_SNIPPET)),
    authorId: id.optional().catch(undefined),
    authorName: name.catch("Unknown"),
    authorType: z.string().catch("user"),
    permalink: z.string().catch(""),
    deepLink: z.string().catch(""),
  })
  .transform(({ sourceType: _, ...hit }) => ({ ...hit, channelName: hit.channelName ?? hit.channelSlug }));

/** A message that a search over all channels has found. */
export type MessageSearchHit = z.infer<typeof searchHit>;

export interface MessageSearchPage {
  /** Best first. */
  hits: MessageSearchHit[];
  nextCursor: string | null;
}

const searchPage = z.object({
  results: z.array(z.unknown()),
  nextCursor: z.string().min(1).max(2000).nullable().catch(null),
});

export const parseSearchHit = (value: unknown): MessageSearchHit | null => searchHit.safeParse(value).data ?? null;

/** The hits that are not in the list yet, each once. */
export function newSearchHits(
  shown: readonly MessageSearchHit[],
  found: readonly MessageSearchHit[],
): MessageSearchHit[] {
  const known = new Set(shown.map((hit) => hit.messageId));
  return found.filter(({ messageId }) => !known.has(messageId) && known.add(messageId));
}

export function parseSearchPage(value: unknown): MessageSearchPage | null {
  const page = searchPage.safeParse(value).data;
  if (!page) return null;
  const hits = page.results.flatMap((result) => parseSearchHit(result) ?? []);
  return { hits: newSearchHits([], hits), nextCursor: page.nextCursor };
}

/** A hit in one line, for a question about it. */
export const searchHitSummary = ({ channelSlug, messageId, authorName, snippet }: MessageSearchHit, max = 60): string =>
  `#${channelSlug} ${messageId} by ${authorName}: ${cutText(snippetPlainText(snippet), max)}`;
