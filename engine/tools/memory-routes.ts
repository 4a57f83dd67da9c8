/*
 * Keeps what a channel remembers as records under the channel's id and serves them over HTTP.
 * Saving looks up the entry with the same category and key, then stores it and brings the hub and
 * the activity list into line within one write. Deleting and pruning both end in the same removal,
 * which clears all three places. note-taking.ts shares the lookup, the save and the pruning, so
 * entries of people and of agents lie side by side, told apart by updated_by_type.
 */
import { z } from "zod";
import { type Author, logActivity } from "../channels/activity-log";
import { joinedChannel, readableChannel } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { wordsUpTo } from "../core/names";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import { channelSettings } from "./configuration";

const categories = [
  ...(["context", "decisions", "knowledge", "task_history", "agent_notes", "preferences", "rules"] as const),
] as const;

export interface MemoryEntry {
  id: string;
  category: (typeof categories)[number];
  key: string;
  content: string;
  importance: number;
  /**
   * Compared as text with toISOString(), so it has to be in that same UTC format. Null means that
   * the entry doesn't expire.
   */
  expires_at: string | null;
  updated_at: string;
  /**
   * More than a label: mayNote leaves an entry alone while this is "user".
   */
  updated_by_type: "user" | "agent";
}

/** An agent that is asked for something reads all of them. */
const mostEntries = 500;

export const memoryRecords = (store: Store): Records<MemoryEntry> => recordsOf(store, "channel_memory");

/**
 * Has no expires_at, so whoever saves can't set one; saveMemory carries over what the known entry
 * had.
 */
export type NewMemory = Pick<MemoryEntry, "category" | "key" | "content" | "importance">;

/** What is remembered under the same name. */
export const entryFor = (store: Store, { id }: Channel, { category, key }: Pick<MemoryEntry, "category" | "key">) =>
  memoryRecords(store).find(
    "memory_by_name",
    "scope = ? AND data ->> 'category' = ? AND data ->> 'key' = ?",
    ...[id, category, key],
  )[0];

/** Their words don't outlive them, neither in the activity lists nor for whoever joins later. */
function forget({ store, hub }: Engine, channel: Channel, entries: MemoryEntry[]): void {
  const ids = entries.map(({ id }) => id);
  for (const id of ids) memoryRecords(store).remove(id);
  hub.forget(channel.id, "memory_updated", ids);
  // json_each turns the ids into rows, so one statement with one parameter serves however many
  // entries go.
  store.run("DELETE FROM activities WHERE subject_id IN (SELECT value FROM json_each(?))", JSON.stringify(ids));
}

/** Keeps one entry for each thing that has a name: a known one gets the new words. */
export function saveMemory(engine: Engine, channel: Channel, wanted: NewMemory, actor: Author): MemoryEntry {
  const { store, hub } = engine;
  const memory = memoryRecords(store);
  const known = entryFor(store, channel, wanted);
  const entry: MemoryEntry = {
    id: known?.id ?? newId("mem"),
    expires_at: known?.expires_at ?? null,
    ...wanted,
    updated_at: new Date().toISOString(),
    updated_by_type: actor.type === "user" ? "user" : "agent",
  };
  store.write(() => {
    memory.put(channel.id, entry);
    // Has to come before publish: the kept event with the old words goes, then the new one takes
    // its place. The other way round, the new event would be dropped too.
    hub.forget(channel.id, "memory_updated", [entry.id]);
    const summary = entry.content.slice(0, 200);
    // Activities logged earlier for this entry get the new words as well, or the list would still
    // show what has been replaced.
    store.run("UPDATE activities SET summary = ? WHERE subject_id = ?", summary, entry.id);
    hub.publish(channel.id, { type: "memory_updated", userId: actor.id, entry });
    const type = known ? "memory_updated" : "memory_created";
    logActivity(engine, channel, { type, actor, summary, subjectId: entry.id });
  });
  return entry;
}

export const hasExpired = ({ expires_at }: MemoryEntry, now = new Date()): boolean =>
  expires_at !== null && expires_at < now.toISOString();

/** Forgets what has expired, and what weighs little and has not changed for long. Answers how many entries those were. */
export function pruneMemory(engine: Engine, channel: Channel): number {
  const { store } = engine;
  const memory = memoryRecords(store);
  const { memory_prune_threshold: upTo, memory_prune_age_days: days } = channelSettings(store, channel.id);
  // With days at 30 this is the moment 30 times 86,400,000 ms ago, in the same text form as
  // updated_at, so the two compare as strings.
  const old = new Date(Date.now() - days * 86_400_000).toISOString();
  // With a threshold of 3 and an age of 30 days, an entry of importance 3 that was last changed 31
  // days ago goes, while one of importance 4 stays until it expires.
  const stale = memory
    .list(channel.id)
    .filter((entry) => hasExpired(entry) || (entry.importance <= upTo && entry.updated_at < old));
  store.write(() => {
    if (stale.length) forget(engine, channel, stale);
  });
  return stale.length;
}

/** What a channel's agents remember of it. One entry for each category and key. */
export function registerMemory(api: Api, engine: Engine): void {
  const { store } = engine;
  const memory = memoryRecords(store);

  api.user("GET /api/channels/:slug/memory", ({ person, params, query }) => {
    // An unknown category becomes undefined through catch, so the answer is the whole list and not
    // an error.
    const { category } = query({ category: z.enum(categories).optional().catch(undefined) });
    const entries = memory.list(readableChannel(engine, person, params.slug).id);
    return { entries: entries.filter((entry) => !category || entry.category === category) };
  });

  api.user("PUT /api/channels/:slug/memory", ({ person, params, body }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const wanted = body({
      category: z.enum(categories),
      key: z.string().trim().min(1).max(200),
      content: wordsUpTo(10_000).trim().min(1),
      importance: z.number().int().min(1).max(10).default(5),
    });
    // The limit holds back new names only: with 500 entries, a known category and key can still
    // get other words.
    if (memory.count(channel.id) >= mostEntries && !entryFor(store, channel, wanted))
      throw new Refusal(413, "This channel remembers so much that there is no room for more. Delete something first.");
    const entry = saveMemory(engine, channel, wanted, { id: person.id, type: "user", name: person.name });
    return { entry };
  });

  // Whoever looks at the memory sees it go.
  const tellForgotten = (
    channel: Channel,
    userId: string,
    entry: Pick<MemoryEntry, "id" | "category" | "key"> | null,
  ) => engine.hub.publish(channel.id, { type: "memory_updated", userId, entry });

  api.user("DELETE /api/channels/:slug/memory/:id", ({ person, params }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const entry = memory.get(params.id, channel.id);
    if (!entry) throw notFound("memory entry");
    store.write(() => {
      forget(engine, channel, [entry]);
      // The content is left out on purpose of the event, which would otherwise bring back the
      // words that forget has just removed.
      const { id, category, key } = entry;
      tellForgotten(channel, person.id, { id, category, key });
    });
    return {};
  });

  api.user("POST /api/channels/:slug/memory/prune", ({ person, params }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const removed = store.write(() => pruneMemory(engine, channel));
    // Null stands for any number of entries, so no single one is named. Nothing is published when
    // nothing went.
    if (removed) tellForgotten(channel, person.id, null);
    return { removed };
  });
}
