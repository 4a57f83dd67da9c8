import { z } from "zod";
import { type Author, logActivity } from "../channels/activity-log";
import type { Channel } from "../channels/channels";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import { countLines } from "./count-lines";

/** What steers a channel's agents: words for all of them, words for single ones, and the settings. */
export const configFiles = ["CLAUDE.md", "AGENT.md", "settings.json"] as const;
export type ConfigFile = (typeof configFiles)[number];

export interface ConfigVersion {
  id: string;
  version: number;
  content: string;
  change_summary: string;
  updated_by_type: "user" | "agent";
  created_at: string;
}

const largestFile = 200_000;
/** They are read for each message. */
const largestSettings = 20_000;
/** Every reader's page draws all of them. A hundred thousand hold it up for many seconds. */
const mostLines = 10_000;

const versionsOf = (store: Store): Records<ConfigVersion> => recordsOf(store, "config_version");
const scopeOf = (channelId: string, file: ConfigFile) => `${channelId}/${file}`;

/** Every channel has settings from its first day on, so that there is something to change. */
const firstSettings = ({ id, created_at }: Channel): ConfigVersion => ({
  ...{ id: `${id}.settings`, version: 1, content: "{}", change_summary: "", updated_by_type: "user", created_at },
});

export function currentConfig(store: Store, channel: Channel, file: ConfigFile): ConfigVersion | undefined {
  const saved = versionsOf(store).last(scopeOf(channel.id, file));
  return saved ?? (file === "settings.json" ? firstSettings(channel) : undefined);
}

const placeOf = (version: number) => String(version).padStart(9, "0");
/** Nobody looks further back, and thousands of long texts would keep everybody waiting. */
const mostShown = 200;
/** To leave their texts out of the list takes reading them. */
const longestRead = 16 * 2 ** 20;

/** The latest versions without their texts, newest first. */
export function configHistory(store: Store, channel: Channel, file: ConfigFile): Omit<ConfigVersion, "content">[] {
  const saved = store
    .all<{ data: string }>(
      `SELECT json_remove(r.data, '$.content') AS data FROM (
         SELECT id, sum(size) OVER (ORDER BY position DESC) - size AS before FROM (
           SELECT id, position, octet_length(data) AS size
           FROM records WHERE kind = 'config_version' AND scope = ? ORDER BY position DESC LIMIT ${mostShown}
         )
       ) latest JOIN records r ON r.kind = 'config_version' AND r.id = latest.id
       WHERE before < ${longestRead} ORDER BY r.position DESC`,
      scopeOf(channel.id, file),
    )
    .map(({ data }): Omit<ConfigVersion, "content"> => JSON.parse(data));
  if (file !== "settings.json" || saved.length === mostShown) return saved;
  const { content: _, ...first } = firstSettings(channel);
  return [...saved, first];
}

function versionOf(store: Store, channel: Channel, file: ConfigFile, version: number): ConfigVersion | undefined {
  const row = store.get<{ data: string }>(
    "SELECT data FROM records INDEXED BY records_by_scope WHERE kind = 'config_version' AND scope = ? AND position = ?",
    scopeOf(channel.id, file),
    placeOf(version),
  );
  if (row) return JSON.parse(row.data);
  return file === "settings.json" && version === 1 ? firstSettings(channel) : undefined;
}

export interface NewVersion {
  content: string;
  summary?: string;
  author: Author;
}

/** Keeps a new version without telling anybody. */
export function keepVersion(
  store: Store,
  channel: Channel,
  file: ConfigFile,
  { content, summary = "", author }: NewVersion,
  created_at = new Date().toISOString(),
): ConfigVersion {
  const version = (currentConfig(store, channel, file)?.version ?? 0) + 1;
  const updated_by_type = author.type === "user" ? "user" : "agent";
  const saved = { id: newId("cfg"), version, content, change_summary: summary, updated_by_type, created_at } as const;
  versionsOf(store).put(scopeOf(channel.id, file), saved, placeOf(version));
  return saved;
}

/** Saves a file as a new version. Whoever may do that is checked before. */
export function saveConfig(engine: Engine, channel: Channel, file: ConfigFile, next: NewVersion): ConfigVersion {
  const { content, summary, author } = next;
  const largest = file === "settings.json" ? largestSettings : largestFile;
  if (content.length > largest || countLines(content) > mostLines)
    throw new Refusal(413, "This text is too long for a channel's configuration.");
  if (file === "settings.json" && !settingsObject(content))
    throw new Refusal(400, "The settings must be one JSON object.");
  return engine.store.write(() => {
    const saved = keepVersion(engine.store, channel, file, next);
    const { version } = saved;
    engine.hub.publish(channel.id, { type: "config_updated", userId: author.id, fileName: file, version });
    logActivity(engine, channel, {
      ...{ type: "config_updated", actor: author, summary: summary ? `${file}: ${summary}` : file },
    });
    return saved;
  });
}

/** Writes an old text as a new version: nothing is lost. */
export function restoreConfig(engine: Engine, channel: Channel, file: ConfigFile, version: number, author: Author) {
  const old = versionOf(engine.store, channel, file, version);
  if (!old) throw notFound("version");
  return saveConfig(engine, channel, file, { content: old.content, summary: `Restored v${version}`, author });
}

function settingsObject(content: string): Record<string, unknown> | null {
  try {
    return z.record(z.string(), z.unknown()).parse(JSON.parse(content));
  } catch {
    return null;
  }
}

/** Numbers are stored as somebody typed them; whoever uses them gets one that makes sense. `Number` raises for some objects. */
const number = (value: unknown, usual: number, least: number, most: number): number =>
  typeof value === "object" ? usual : Math.min(most, Math.max(least, Math.floor(Number(value)) || usual));
const triggers = z.record(z.string(), z.string().catch("")).catch({});

export type ChannelSettings = ReturnType<typeof readSettings>;

/** What a text of `settings.json` says, with the usual value for what is missing. */
export function readSettings(content: string) {
  const settings = settingsObject(content) ?? {};
  return {
    /** Messages go through the orchestrator, which picks the agents. */
    auto_orchestrate: Boolean(settings.auto_orchestrate),
    max_parallel_agents: number(settings.max_parallel_agents, 3, 1, 10),
    /** Agents write memory from the conversation. */
    memory_auto_update: Boolean(settings.memory_auto_update),
    memory_max_entries: number(settings.memory_max_entries, 200, 50, 500),
    memory_prune_threshold: number(settings.memory_prune_threshold, 3, 1, 10),
    memory_prune_age_days: number(settings.memory_prune_age_days, 7, 1, 90),
    task_auto_create: Boolean(settings.task_auto_create),
    /** Agents may save new versions of the files. */
    config_auto_evolve: Boolean(settings.config_auto_evolve),
    idle_timeout_minutes: number(settings.idle_timeout_minutes, 30, 5, 120),
    /** Emoji → slug of the agent that a reaction with it sends to the message. */
    reaction_triggers: triggers.parse(settings.reaction_triggers),
    reaction_trigger_admin_only: settings.reaction_trigger_admin_only !== false,
  };
}

/** What holds in a channel by its `settings.json`. */
export function channelSettings(store: Store, channelId: string): ChannelSettings {
  return readSettings(versionsOf(store).last(scopeOf(channelId, "settings.json"))?.content ?? "{}");
}
