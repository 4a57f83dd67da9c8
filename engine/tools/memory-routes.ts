import { z } from "zod";
import { logActivity } from "../channels/activity-log";
import { joinedChannel, readableChannel } from "../channels/channel-access";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";

const categories = [
  ...(["context", "decisions", "knowledge", "task_history", "agent_notes", "preferences", "rules"] as const),
] as const;

export interface MemoryEntry {
  id: string;
  category: (typeof categories)[number];
  key: string;
  content: string;
  importance: number;
  expires_at: string | null;
  updated_at: string;
  updated_by_type: "user" | "agent";
}

export const memoryRecords = (store: Store): Records<MemoryEntry> => recordsOf(store, "channel_memory");

/** Entries of so little weight go after so many days without a change. */
const prunedUpTo = 3;
const prunedAfterDays = 7;

/** What a channel's agents remember of it. One entry for each category and key. */
export function registerMemory(api: Api, engine: Engine): void {
  const { store, hub } = engine;
  const memory = memoryRecords(store);

  api.user("GET /api/channels/:slug/memory", ({ person, params, query }) => {
    const { category } = query({ category: z.enum(categories).optional().catch(undefined) });
    const entries = memory.list(readableChannel(engine, person, params.slug).id);
    return { entries: entries.filter((entry) => !category || entry.category === category) };
  });

  api.user("PUT /api/channels/:slug/memory", ({ person, params, body }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const wanted = body({
      category: z.enum(categories),
      key: z.string().trim().min(1).max(200),
      content: z.string().trim().min(1).max(10_000),
      importance: z.number().int().min(1).max(10).default(5),
    });
    const known = memory
      .list(channel.id)
      .find(({ category, key }) => category === wanted.category && key === wanted.key);
    const entry: MemoryEntry = {
      id: known?.id ?? newId("mem"),
      expires_at: known?.expires_at ?? null,
      ...wanted,
      updated_at: new Date().toISOString(),
      updated_by_type: "user",
    };
    store.write(() => {
      memory.put(channel.id, entry);
      hub.publish(channel.id, { type: "memory_updated", userId: person.id, entry });
      logActivity(engine, channel, {
        type: known ? "memory_updated" : "memory_created",
        actor: { id: person.id, type: "user", name: person.name },
        summary: entry.content.slice(0, 200),
      });
    });
    return { entry };
  });

  api.user("DELETE /api/channels/:slug/memory/:id", ({ person, params }) => {
    const entry = memory.list(joinedChannel(engine, person, params.slug).id).find(({ id }) => id === params.id);
    if (!entry) throw notFound("memory entry");
    memory.remove(entry.id);
    return {};
  });

  api.user("POST /api/channels/:slug/memory/prune", ({ person, params }) => {
    const entries = memory.list(joinedChannel(engine, person, params.slug).id);
    const now = new Date().toISOString();
    const old = new Date(Date.now() - prunedAfterDays * 86_400_000).toISOString();
    const stale = entries.filter(
      ({ expires_at, importance, updated_at }) =>
        (expires_at !== null && expires_at < now) || (importance <= prunedUpTo && updated_at < old),
    );
    store.write(() => {
      for (const { id } of stale) memory.remove(id);
    });
    return { removed: stale.length };
  });
}
