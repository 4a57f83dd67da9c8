import { isRecord } from "@shared/is-record";

/** `settings.json` as it stands. Fields that nobody here knows stay in it. */
export type ChannelSettings = Record<string, unknown>;

interface SwitchField {
  kind: "switch";
  key: string;
  label: string;
}
export interface NumberField {
  kind: "number";
  key: string;
  label: string;
  least: number;
  most: number;
  step?: number;
  /** Holds when nothing else is stored. */
  usual: number;
}
export type SettingsField = SwitchField | NumberField;

const onOff = (key: string, label: string): SwitchField => ({ kind: "switch", key, label });
const number = (key: string, label: string, least: number, most: number, usual: number, step = 1): NumberField => ({
  ...{ kind: "number", key, label, least, most, usual, step },
});

export const ADMIN_ONLY = "reaction_trigger_admin_only";
const TRIGGERS = "reaction_triggers";

export const SETTINGS_SECTIONS: readonly { title: string; fields: readonly SettingsField[] }[] = [
  {
    title: "Orchestrator",
    fields: [
      onOff("auto_orchestrate", "Auto-orchestrate (route messages via orchestrator)"),
      number("max_parallel_agents", "Max parallel agents", 1, 10, 3),
    ],
  },
  {
    title: "Memory",
    fields: [
      onOff("memory_auto_update", "Auto-update memory from conversations"),
      number("memory_max_entries", "Max memory entries", 50, 500, 200, 50),
      number("memory_prune_threshold", "Prune importance threshold", 1, 10, 3),
      number("memory_prune_age_days", "Prune age (days)", 1, 90, 7),
    ],
  },
  { title: "Tasks", fields: [onOff("task_auto_create", "Auto-create tasks from orchestrator")] },
  {
    title: "Self-Evolution",
    fields: [
      onOff("config_auto_evolve", "Auto-evolve config from patterns"),
      number("idle_timeout_minutes", "Idle timeout (minutes)", 5, 120, 30),
    ],
  },
  { title: "Reaction triggers", fields: [onOff(ADMIN_ONLY, "Admin only (recommended)")] },
];

/** Null for a text that is not one JSON object. */
export function readChannelSettings(text: string): ChannelSettings | null {
  try {
    const settings: unknown = JSON.parse(text);
    return isRecord(settings) ? settings : null;
  } catch {
    return null;
  }
}

export const settingsText = (settings: ChannelSettings): string => JSON.stringify(settings, null, 2);

function mergeRecords(base: unknown, mine: ChannelSettings, theirs: ChannelSettings): ChannelSettings {
  const before = isRecord(base) ? base : {};
  const merged = { ...theirs };
  for (const key of new Set([...Object.keys(before), ...Object.keys(mine)])) {
    const value = mine[key];
    if (JSON.stringify(value) === JSON.stringify(before[key])) continue;
    const other = theirs[key];
    if (!(key in mine)) delete merged[key];
    else merged[key] = isRecord(value) && isRecord(other) ? mergeRecords(before[key], value, other) : value;
  }
  return merged;
}

/** What two people have set over the same settings. Of one thing that both set, the user's holds. */
export function mergeSettings(base: string, mine: string, theirs: string): string {
  const [own, other] = [readChannelSettings(mine), readChannelSettings(theirs)];
  return own && other ? settingsText(mergeRecords(readChannelSettings(base), own, other)) : mine;
}

/** That only admins may send agents by a reaction holds until somebody says no. */
export const isSwitchedOn = (settings: ChannelSettings, key: string): boolean =>
  key === ADMIN_ONLY ? settings[key] !== false : Boolean(settings[key]);

/** What one types as a single word. Anybody may write anything else into the text of the settings. */
const wordOf = (value: unknown): string =>
  typeof value === "string" || typeof value === "number" ? String(value) : "";

export const shownNumber = (settings: ChannelSettings, { key, usual }: NumberField): string =>
  wordOf(settings[key] || usual) || String(usual);

/** The whole number with which a text begins. */
export function typedNumber(text: string): number | null {
  const typed = Number.parseInt(text, 10);
  return Number.isNaN(typed) ? null : typed;
}

/** An emoji and the slug of the agent that a reaction with it sends. */
export type ReactionTrigger = readonly [emoji: string, agent: string];

export function reactionTriggers(settings: ChannelSettings): ReactionTrigger[] {
  const triggers = settings[TRIGGERS];
  return isRecord(triggers) ? Object.entries(triggers).map(([emoji, agent]) => [emoji, wordOf(agent)]) : [];
}

/** Rows without an emoji go; of two with the same one, the later agent stays at the earlier place. */
export const withTriggers = (settings: ChannelSettings, triggers: readonly ReactionTrigger[]): ChannelSettings => ({
  ...settings,
  [TRIGGERS]: Object.fromEntries(triggers.filter(([emoji]) => emoji)),
});

/** With a row to fill in, unless there is one already. */
export function withNewTrigger(settings: ChannelSettings): ChannelSettings {
  const triggers = reactionTriggers(settings);
  if (triggers.some(([emoji]) => !emoji)) return settings;
  return { ...settings, [TRIGGERS]: Object.fromEntries([...triggers, ["", ""]]) };
}
