import { listOf, numberOf, RequestError, recordOf, requestJson, safePath, textOf } from "@core";
import { mergeContents } from "../frame";
import { mergeSettings } from "./channel-settings";

/** What steers a channel's agents. A file's key is also its name in the engine's paths. */
export const CHANNEL_CONFIG_FILES = [
  { value: "CLAUDE.md", label: "CLAUDE.md", about: "Channel-wide instructions for all agents" },
  { value: "AGENT.md", label: "AGENT.md", about: "Per-agent role definitions & scopes" },
  { value: "settings.json", label: "Settings", about: "Orchestrator & channel behavior settings" },
  { value: "hooks.json", label: "Hooks", about: "Event-driven automation triggers" },
  {
    value: "scheduled",
    label: "Scheduled tasks",
    about: "Proactive agent runs on a schedule (once / interval / daily UTC)",
  },
] as const;

export type ConfigTab = (typeof CHANNEL_CONFIG_FILES)[number]["value"];
export type ConfigFileName = Exclude<ConfigTab, "scheduled">;

/** A file of one channel. */
export interface ConfigPlace {
  slug: string;
  file: ConfigFileName;
}

export interface ChannelConfigFile {
  content: string;
  /** Absent as long as nobody has saved the file. */
  version?: number;
  updated_at?: string;
}

export interface ChannelConfigVersion {
  id: string;
  version: number;
  change_summary: string;
  /** The kind of author, in the engine's word. */
  updated_by_type: string;
  created_at: string;
}

const NOT_THERE: ChannelConfigFile = { content: "" };

const pathOf = ({ slug, file }: ConfigPlace) => safePath`/api/channels/${slug}/configs/${file}`;

function parseFile(answer: unknown): ChannelConfigFile {
  const config = recordOf(answer)["config"];
  if (!config) return NOT_THERE;
  const { content, version, updated_at } = recordOf(config);
  return { content: textOf(content) ?? "", version: numberOf(version), updated_at: textOf(updated_at) };
}

/** Only the engine's word that there is no such file lets somebody begin a new one. */
export async function loadConfigFile(place: ConfigPlace): Promise<ChannelConfigFile> {
  const isMissing = (error: unknown) => recordOf(error)["status"] === 404;
  try {
    return await requestJson(pathOf(place), { parse: parseFile });
  } catch (error) {
    if (isMissing(error)) return NOT_THERE;
    throw new Error("Could not load this file.");
  }
}

export interface ConfigSave {
  /** As the engine has it now. */
  file: ChannelConfigFile;
  /** Somebody else changed the same lines: nothing was saved, and a person has to look at both versions of them. */
  clash?: { content: string; at: number };
}

/** What two people made of a file, in one text. Settings stay what can be read as such. */
export const mergeFiles = (file: ConfigFileName, base: string, mine: string, theirs: string) =>
  file === "settings.json"
    ? { content: mergeSettings(base, mine, theirs), clashAt: null }
    : mergeContents(base, mine, theirs);

/**
 * Stores a text that was written over `base`. What others have saved since then stays: both are put together. An engine
 * that doesn't look at the base keeps the last text. `unanswered` was sent before, and may have arrived: then its words
 * are the user's own.
 */
export async function saveConfigFile(
  place: ConfigPlace,
  base: ChannelConfigFile,
  content: string,
  summary: string,
  unanswered?: string,
): Promise<ConfigSave> {
  try {
    const version = await requestJson(pathOf(place), {
      method: "PUT",
      json: { content, ...(summary && { changeSummary: summary }), baseVersion: base.version ?? 0 },
      parse: (answer) => numberOf(recordOf(answer)["version"]),
    });
    return { file: { content, version, updated_at: new Date().toISOString() } };
  } catch (error) {
    // The refusal brings what was saved in the meantime.
    const theirs = error instanceof RequestError && error.status === 409 && parseFile(error.body);
    if (!theirs || theirs.version === undefined) throw error;
    const merge = (from: string, mine: string) => mergeFiles(place.file, from, mine, theirs.content);
    const hasArrived = unanswered !== undefined && merge(base.content, unanswered).content === theirs.content;
    const merged = merge(hasArrived ? unanswered : base.content, content);
    if (merged.clashAt !== null) return { file: theirs, clash: { content: merged.content, at: merged.clashAt } };
    return saveConfigFile(place, theirs, merged.content, summary);
  }
}

export const loadConfigHistory = (place: ConfigPlace): Promise<ChannelConfigVersion[]> =>
  requestJson(`${pathOf(place)}/history`, {
    parse: (answer) =>
      listOf(recordOf(answer)["history"]).map((entry) => {
        const { id, version, change_summary, updated_by_type, created_at } = recordOf(entry);
        return {
          ...{ id: textOf(id) ?? String(version), version: numberOf(version) ?? 0 },
          ...{ change_summary: textOf(change_summary) ?? "", updated_by_type: textOf(updated_by_type) ?? "" },
          created_at: textOf(created_at) ?? "",
        };
      }),
  });

export const restoreConfigVersion = (place: ConfigPlace, version: number): Promise<unknown> =>
  requestJson(`${pathOf(place)}/rollback/${version}`, { method: "POST" });
