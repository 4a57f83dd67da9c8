import type { ChannelMember } from "../record";
import { findCodeRanges, isInRanges, type TextRange } from "./code-ranges";

type Mentionable = Pick<ChannelMember, "slug" | "name">;

/** An address may hold an "@" that mentions nobody. */
const ADDRESS = /https?:\/\/\S*/gi;

/** Whose slug a name stands for; null for a name that several have. */
function slugsByName(candidates: readonly Mentionable[]): Map<string, string | null> {
  const slugs = new Set(candidates.map(({ slug }) => slug.toLowerCase()));
  const byName = new Map<string, string | null>();
  for (const { slug, name } of candidates) {
    const key = name?.trim().toLowerCase();
    if (!slug || !key || slugs.has(key)) continue;
    const known = byName.get(key);
    byName.set(key, known === undefined || known === slug ? slug : null);
  }
  return byName;
}

function untouchedRanges(text: string): TextRange[] {
  const addresses = [...text.matchAll(ADDRESS)].map((match): TextRange => [match.index, match.index + match[0].length]);
  return /`|~~~/.test(text) ? [...findCodeRanges(text), ...addresses] : addresses;
}

/** Puts a person's or an agent's slug where the user wrote the name after an "@". Code stays as it is. */
export function canonicaliseMentions(text: string, candidates: readonly Mentionable[]): string {
  if (!text.includes("@")) return text;
  const byName = slugsByName(candidates);
  if (byName.size === 0) return text;
  const names = [...byName.keys()]
    .sort((a, b) => b.length - a.length)
    .map((name) => name.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"));
  const mention = new RegExp(`(?<![\\p{L}\\p{N}_@-])@(${names.join("|")})(?![\\p{L}\\p{N}_-])`, "giu");
  const untouched = untouchedRanges(text);
  return text.replace(mention, (written, name: string, at: number) => {
    const slug = byName.get(name.toLowerCase());
    return slug && !isInRanges(at, untouched) ? `@${slug}` : written;
  });
}
