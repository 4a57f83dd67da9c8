/*
 * Fetches, groups and changes a channel's memory entries through the engine's API. Answers are
 * read leniently, entry by entry, so that a bad one does not cost the others. `memoryKeeper`
 * builds on this to compare, merge, load and store a text; before storing, it looks up what is now
 * under the same category and key.
 */
import { requestJson, safePath } from "@core";
import { z } from "zod";
import { mergeContents, type TextKeeper } from "../frame";

/**
 * Anything but a string, even a missing field, becomes an empty string instead of failing the
 * entry.
 */
const text = z.string().catch("");

/**
 * `id` has no fallback, so an entry without a string there does not pass.
 */
const memoryEntry = z.object({
  id: z.string(),
  /** One of `MEMORY_CATEGORIES`, or another that the engine uses. */
  category: text,
  /** Unique in its category. */
  key: text,
  content: text,
  /** From 1 to 10. */
  importance: z.number().catch(0),
  expires_at: z.string().nullish().catch(null),
  updated_at: text,
  /** The kind of writer of the last change. */
  updated_by_type: z.string().nullish().catch(null),
});
export type ChannelMemoryEntry = z.infer<typeof memoryEntry>;

export interface MemoryCategory {
  key: string;
  label: string;
  emoji: string;
}

export const MEMORY_CATEGORIES: readonly MemoryCategory[] = [
  { key: "context", label: "Context", emoji: "📌" },
  { key: "decisions", label: "Decisions", emoji: "🎯" },
  { key: "knowledge", label: "Knowledge", emoji: "📚" },
  { key: "task_history", label: "Task History", emoji: "📋" },
  { key: "agent_notes", label: "Agent Notes", emoji: "🤖" },
  { key: "preferences", label: "Preferences", emoji: "\u2699\uFE0F" },
  { key: "rules", label: "Rules", emoji: "📏" },
];

/**
 * A category not listed above is labelled with its own key, so its entries still show.
 */
const categoryOf = (key: string): MemoryCategory =>
  MEMORY_CATEGORIES.find((category) => category.key === key) ?? { key, label: key, emoji: "📄" };

/** By category, in the order in which each first occurs. */
export function groupMemory(
  entries: readonly ChannelMemoryEntry[],
): { category: MemoryCategory; entries: ChannelMemoryEntry[] }[] {
  // A set keeps the order of insertion: categories b, a, b give the groups b, a.
  return [...new Set(entries.map(({ category }) => category))].map((key) => ({
    category: categoryOf(key),
    entries: entries.filter(({ category }) => category === key),
  }));
}

const pathOf = (slug: string) => safePath`/api/channels/${slug}/memory`;

export const fetchMemory = (
  { slug, category }: { slug: string; category: string },
  signal?: AbortSignal,
): Promise<ChannelMemoryEntry[]> =>
  requestJson(`${pathOf(slug)}${category === "all" ? "" : `?category=${encodeURIComponent(category)}`}`, {
    signal,
    // A missing `entries` counts as an empty list, but one that is not an array throws. For an
    // entry that fails its check `data` is undefined, and `flatMap` makes the empty array vanish.
    parse: (answer) =>
      z
        .object({ entries: z.array(z.unknown()).default([]) })
        .parse(answer)
        .entries.flatMap((value) => memoryEntry.safeParse(value).data ?? []),
  });

const memoryText = memoryEntry.pick({ category: true, key: true, content: true, importance: true });
export type MemoryText = z.infer<typeof memoryText>;
/**
 * Each field has a fallback, so even `{}` gives a text, with importance 0. Undefined comes only
 * from a value that is no object, such as a draft that is not there.
 */
export const readMemoryText = (value: unknown): MemoryText | undefined => memoryText.safeParse(value).data;

export const deleteMemory = (slug: string, id: string): Promise<unknown> =>
  requestJson(`${pathOf(slug)}/${encodeURIComponent(id)}`, { method: "DELETE" });

export const pruneMemory = (slug: string): Promise<unknown> => requestJson(`${pathOf(slug)}/prune`, { method: "POST" });

/**
 * Fetches the whole category and searches it. The wanted key is trimmed because `store` writes
 * keys trimmed.
 */
async function findMemory(slug: string, { category, key }: MemoryText): Promise<ChannelMemoryEntry | undefined> {
  const known = await fetchMemory({ slug, category });
  return known.find((entry) => entry.category === category && entry.key === key.trim());
}

/**
 * Spaces around key and content do not count as a change, as `store` cuts them off.
 */
const isSame = (one: MemoryText, other: MemoryText): boolean =>
  one.category === other.category &&
  one.key.trim() === other.key.trim() &&
  one.content.trim() === other.content.trim() &&
  one.importance === other.importance;

/** How an entry is written by several people and agents. The engine itself keeps the last one under a key. */
export const memoryKeeper = (slug: string): TextKeeper<MemoryText, MemoryText> => ({
  isSame,
  merge(base, mine, theirs) {
    const { content, clashAt } = mergeContents(base.content, mine.content, theirs.content);
    const importance = mine.importance === base.importance ? theirs.importance : mine.importance;
    return { text: { ...mine, content, importance }, clashAt };
  },
  // If no entry is found, theirs counts as the sent text with empty content.
  load: async (sent) => (await findMemory(slug, sent)) ?? { ...sent, content: "" },
  async store(text, base) {
    const { category, content, importance } = text;
    const key = text.key.trim();
    const known = await findMemory(slug, text);
    // A key or category other than the base's means a new or moved entry, which must not replace
    // the one already there.
    if (known && (base.key.trim() !== key || base.category !== category))
      throw new Error(`There is an entry “${key}” already. Edit that one, or choose another key.`);
    // Somebody changed the entry since `base`: nothing is written, and the caller gets their
    // version back.
    if (known && !isSame(known, base)) return { stored: known, isRefused: true };
    const stored = { category, key, content: content.trim(), importance };
    await requestJson(pathOf(slug), { method: "PUT", json: stored });
    return { stored };
  },
});
