import { shownText } from "@core";

const MAX_ACTION = 40;
const MAX_VALUE = 200;
/** Values that say what the action is about; others are the block's own affair. */
const TELLING = ["query", "keyword", "context", "domain", "d", "value", "label", "id", "name", "option"];

export type BlockValues = Record<string, unknown>;

/** The first of these values that holds something, as text. */
export function firstValue(values: BlockValues, ...names: string[]): string {
  for (const name of names) if (values[name]) return String(values[name]);
  return "";
}

/**
 * Whoever presses a button says this in their own name, and sees only the button before: no other agent is called by it, and it
 * has no lines of its own.
 */
const spoken = (value: unknown): string =>
  shownText(value)
    .replace(/(?<![\p{L}\p{N}])@/gu, "")
    .replace(/\s+/g, " ")
    .slice(0, MAX_VALUE);

function otherActionText(action: string, values: BlockValues): string {
  const pairs = Object.entries(values)
    .filter(([name]) => TELLING.includes(name))
    .map(([name, value]) => `${name}: ${spoken(value)}`);
  const name = action.replace(/[^A-Za-z0-9_-]/g, "").slice(0, MAX_ACTION);
  return pairs.length ? `${name} — ${pairs.join(", ")}` : name;
}

/** What a press on a message's button says to the agent that wrote it. */
export function blockActionToMessage(action: string, values: BlockValues): string {
  const subject = spoken(firstValue(values, "d", "domain"));
  const query = spoken(firstValue(values, "query", "keyword", "context"));
  switch (action) {
    case "search":
      return query
        ? `Search for more options related to "${query}"`
        : "Search for more domain options based on the results above";
    case "check":
      return `Check availability of ${subject || "this domain"}`;
    case "compare":
      return "Compare prices across registrars for the domains listed above";
    case "register":
      return `I want to register ${subject || "this domain"}`;
    case "details":
      return `Show detailed info for ${subject || "this item"}`;
    default:
      return otherActionText(action, values);
  }
}
