import { buildSafeChatPrompt, quoteUntrustedText } from "@core";
import type { InChannelSearchResult } from "../search/in-channel-result";

const MAX_SNIPPETS = 8;

export interface SearchSnippet {
  /** What it is, in a word. */
  kind: string;
  text: string;
}

export interface SearchQuestion {
  query: string;
  /** The channel that was searched. */
  scope?: string | null;
  snippets: readonly SearchSnippet[];
}

/** A question about what a search has found, which the user finishes. */
export function buildSearchAskPrompt({ query, scope, snippets }: SearchQuestion): string {
  const place = scope ? ` in #${quoteUntrustedText(scope, 60)}` : "";
  const fields = snippets.slice(0, MAX_SNIPPETS).map(({ kind, text }) => [quoteUntrustedText(kind, 20), text] as const);
  return buildSafeChatPrompt({
    question: `I searched for "${quoteUntrustedText(query, 200)}"${place}.`,
    blocks: fields.length ? [{ label: "Search results copied from the app", fields, max: 120, bullets: true }] : [],
    trailer: "My question: ",
  });
}

export interface InChannelQuestion {
  query: string;
  /** Null for a direct message: its slug says nothing to anybody. */
  slug: string | null;
  results: readonly InChannelSearchResult[];
}

export const buildInChannelAskPrompt = ({ query, slug, results }: InChannelQuestion): string =>
  buildSearchAskPrompt({
    query,
    scope: slug,
    snippets: results.slice(0, MAX_SNIPPETS).map(({ id, author_name, content }) => ({
      kind: "message",
      text: `${quoteUntrustedText(id, 40)} by ${quoteUntrustedText(author_name, 30)}: ${quoteUntrustedText(content, 60)}`,
    })),
  });
