/** A search in one channel is written in:#channel. */
export const scopeToken = (slug: string): string => `in:#${slug}`;

const SCOPED = /^\s*in:#?([\p{L}\p{N}][\p{L}\p{N}_-]*)\s+(.*)$/isu;
const SCOPE_PREFIX = /^\s*in:#?([\p{L}\p{N}_-]*)$/iu;

/** A text that begins with a known channel, as that channel is written, and what is to be found there. */
export function parseScopedQuery(text: string, slugs: readonly string[]): { slug: string; rest: string } | null {
  const [, typed, rest] = SCOPED.exec(text) ?? [];
  if (typed === undefined || rest === undefined) return null;
  const slug = slugs.find((known) => known.toLowerCase() === typed.toLowerCase());
  return slug === undefined ? null : { slug, rest };
}

/** The beginning of a channel's name, while nothing else has been typed. */
export const parseScopePrefix = (text: string): string | null => SCOPE_PREFIX.exec(text)?.[1] ?? null;

/** Whether Backspace takes the channel away, as there is nothing before the caret to delete. */
export const shouldClearScopeChip = (scope: string | null, start: number | null, end: number | null): boolean =>
  scope !== null && start === 0 && end === 0;
