import { recordOf, textOf } from "@core";
import { isRecord, type UnknownRecord } from "@shared/is-record";

/** A trigger as its channel keeps it. */
export interface ParsedChannelHook {
  /** Somebody has agreed to what its workflow does. */
  consented: boolean;
  conditions: { content_contains?: string; authorType?: string | unknown[] };
  /** The objective. */
  message: string;
  enabled: boolean;
  /** It has conditions that no page knows, so no copy of it would do the same. */
  unsupported: boolean;
}

function objectIn(text: unknown): UnknownRecord {
  try {
    const value: unknown = JSON.parse(textOf(text) ?? "");
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

const KNOWN_CONDITIONS = ["content_contains", "authorType"];

export function parseChannelHook(hook: unknown): ParsedChannelHook {
  const { enabled, action_config, conditions: filters } = recordOf(hook);
  const { consent, message } = objectIn(action_config);
  const conditions = objectIn(filters);
  const { content_contains: contains, authorType } = conditions;
  return {
    consented: typeof consent === "object" && consent !== null,
    conditions: {
      ...(typeof contains === "string" && { content_contains: contains }),
      ...((typeof authorType === "string" || Array.isArray(authorType)) && { authorType }),
    },
    message: textOf(message) ?? "",
    enabled: enabled === true || enabled === 1,
    unsupported: Object.keys(conditions).some((key) => !KNOWN_CONDITIONS.includes(key)),
  };
}
