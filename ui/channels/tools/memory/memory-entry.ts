import { requestJson, safePath } from "@core";
import { z } from "zod";
import { mergeContents } from "../frame";

const text = z.string().catch("");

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

const categoryOf = (key: string): MemoryCategory =>
  MEMORY_CATEGORIES.find((category) => category.key === key) ?? { key, label: key, emoji: "📄" };

/** By category, in the order in which each first occurs. */
export function groupMemory(
  entries: readonly ChannelMemoryEntry[],
): { category: MemoryCategory; entries: ChannelMemoryEntry[] }[] {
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
    parse: (answer) =>
      z
        .object({ entries: z.array(z.unknown()).default([]) })
        .parse(answer)
        .entries.flatMap((value) => memoryEntry.safeParse(value).data ?? []),
  });

export type MemoryText = Pick<ChannelMemoryEntry, "category" | "key" | "content" | "importance">;

/** Writes the entry of this category and key over the one that is there. */
const saveMemory = (slug: string, { category, key, content, importance }: MemoryText): Promise<unknown> =>
  requestJson(pathOf(slug), {
    method: "PUT",
    json: { category, key: key.trim(), content: content.trim(), importance },
  });

export const deleteMemory = (slug: string, id: string): Promise<unknown> =>
  requestJson(`${pathOf(slug)}/${encodeURIComponent(id)}`, { method: "DELETE" });

export const pruneMemory = (slug: string): Promise<unknown> => requestJson(`${pathOf(slug)}/prune`, { method: "POST" });

async function findMemory(slug: string, { category, key }: MemoryText): Promise<ChannelMemoryEntry | undefined> {
  const known = await fetchMemory({ slug, category });
  return known.find((entry) => entry.category === category && entry.key === key.trim());
}

/**
 * The same for an entry that is to be new: what is remembered under its key already stays, unless it is what was `sent`
 * for it before.
 */
export async function addMemory(slug: string, text: MemoryText, sent?: string): Promise<unknown> {
  const known = await findMemory(slug, text);
  if (known && known.content !== sent?.trim())
    throw new Error(`There is an entry “${text.key.trim()}” already. Edit that one, or choose another key.`);
  return saveMemory(slug, text);
}

/** Somebody else changed the same words of an entry; nothing was saved. */
export class MemoryClash extends Error {
  constructor(
    /** As it is remembered now. */
    readonly stored: string,
    /** The words of both. */
    readonly both: string,
  ) {
    super("Somebody has changed this entry meanwhile. Both versions stand here: keep what is right and save again.");
  }
}

/**
 * The same for an entry whose content was `base` when it was opened: what others have written since then stays.
 * `sent` is what was sent before, and may have arrived.
 */
export async function editMemory(slug: string, base: string, text: MemoryText, sent?: string): Promise<unknown> {
  const stored = (await findMemory(slug, text))?.content ?? base;
  const from = stored === sent?.trim() ? stored : base;
  const { content, clashAt } = mergeContents(from, text.content, stored);
  if (clashAt !== null) throw new MemoryClash(stored, content);
  return saveMemory(slug, { ...text, content });
}
