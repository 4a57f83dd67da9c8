import { listOf, numberOf, RequestError, recordOf, requestJson, safePath, textOf } from "@core";
import { mergeContents, type TextKeeper } from "../frame";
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

/** What people write in a file. */
export interface ConfigText {
  content: string;
}

export interface ChannelConfigFile extends ConfigText {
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

export function readConfigFile(config: unknown): ChannelConfigFile {
  const { content, version, updated_at } = recordOf(config);
  return { content: textOf(content) ?? "", version: numberOf(version), updated_at: textOf(updated_at) };
}
const parseFile = (answer: unknown) => readConfigFile(recordOf(answer)["config"]);

/** Only the engine's word that there is no such file lets somebody begin a new one. */
const fetchFile = (place: ConfigPlace): Promise<ChannelConfigFile> =>
  requestJson(pathOf(place), { parse: parseFile }).catch((error: unknown) => {
    if (recordOf(error)["status"] === 404) return NOT_THERE;
    throw error;
  });

export const loadConfigFile = (place: ConfigPlace): Promise<ChannelConfigFile> =>
  fetchFile(place).catch(() => {
    throw new Error("Could not load this file.");
  });

/** How a file is written by several people. `summary` says what a save changes. */
export const configKeeper = (place: ConfigPlace, summary: string): TextKeeper<ConfigText, ChannelConfigFile> => ({
  isSame: (one, other) => one.content === other.content,
  merge({ content: base }, { content: mine }, { content: theirs }) {
    // Settings stay what can be read as such.
    if (place.file === "settings.json") return { text: { content: mergeSettings(base, mine, theirs) }, clashAt: null };
    const { content, clashAt } = mergeContents(base, mine, theirs);
    return { text: { content }, clashAt };
  },
  load: () => fetchFile(place),
  async store({ content }, base) {
    try {
      const version = await requestJson(pathOf(place), {
        method: "PUT",
        json: { content, ...(summary && { changeSummary: summary }), baseVersion: base.version ?? 0 },
        parse: (answer) => numberOf(recordOf(answer)["version"]),
      });
      return { stored: { content, version, updated_at: new Date().toISOString() } };
    } catch (error) {
      // The refusal brings what was saved in the meantime.
      const stored = error instanceof RequestError && error.status === 409 && parseFile(error.body);
      if (!stored || stored.version === undefined) throw error;
      return { stored, isRefused: true };
    }
  },
});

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
