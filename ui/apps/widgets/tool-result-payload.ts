/*
 * Reduces what a tool returned to a short list of cleaned items, and builds the message that
 * brings them to a widget. The text is found first, then freed of its marker lines, parsed as JSON
 * and searched for a list, whose entries become items. A list with no entries is `empty`, while a
 * result without a list or without a usable entry is `unrecognised`, so a caller can treat the two
 * differently.
 */
import { countText, cutText, stripControlChars } from "@core";
import { isRecord } from "@shared/is-record";

/** One thing that a tool has found, cleaned for a widget. */
export interface ResultItem {
  title: string;
  summary?: string;
  type?: string;
  tags?: readonly string[];
  /** From 0 to 1. */
  score?: number;
}

export interface ResultPayload {
  schema: "qor.results.v1";
  items: readonly ResultItem[];
  query?: string;
}

const MAX_TEXT = 512 * 1024;
const MAX_ENTRIES = 40;
const MAX_ITEMS = 20;
const MAX_TAGS = 5;
/**
 * The order decides: when several keys lead to a list, the earliest here wins.
 */
const LIST_KEYS = ["results", "result", "pages", "items", "matches", "data"];
const MARKER = /^<<<UNTRUSTED_DATAX*>>>$/;

const isFilled = (value: unknown): value is string => typeof value === "string" && value !== "";

function textOfResult(result: unknown): string | null {
  if (typeof result === "string") return result;
  if (!isRecord(result)) return null;
  if (typeof result["result"] === "string") return result["result"];
  const { content } = result;
  if (!Array.isArray(content)) return null;
  // Entries without text are skipped. A line break is white space to JSON, so a list split between
  // entries still parses, unless the split falls inside a string.
  const texts = content.flatMap((entry) => (isRecord(entry) && isFilled(entry["text"]) ? entry["text"] : []));
  return texts.length ? texts.join("\n") : null;
}

/** Engines wrap what comes from outside between two marker lines, and may say something before them. */
function withoutEnvelope(text: string): string {
  // Once trailing white space is gone the closing marker ends the text, so it cannot be taken for
  // `opening`, which has a line break after it.
  const trimmed = text.trimEnd();
  const end = trimmed.lastIndexOf("\n");
  const marker = trimmed.slice(end + 1);
  if (end < 0 || !MARKER.test(marker)) return text;
  const opening = `${marker}\n`;
  const start = trimmed.startsWith(opening) ? 0 : trimmed.indexOf(`\n${opening}`) + 1;
  // When no opening is found `start` is 0 and the first test fails, so the text stays as it was.
  // The second test refuses two markers with nothing between them, where one line break would have
  // to serve both.
  const isOpened = trimmed.startsWith(opening, start) && start + opening.length <= end;
  return isOpened ? trimmed.slice(start + opening.length, end) : text;
}

/**
 * Follows three keys at most, which also bounds the search: `{ data: { results: [] } }` needs two,
 * and a list may still stand behind the third.
 */
function findList(value: unknown, keysLeft = 3): unknown[] | null {
  if (Array.isArray(value)) return value;
  if (!isRecord(value) || keysLeft === 0) return null;
  for (const key of LIST_KEYS) {
    const list = findList(value[key], keysLeft - 1);
    if (list) return list;
  }
  return null;
}

const cleaned = (text: string, max: number) => cutText(stripControlChars(text), max).trim();

/** The first of the fields that says something. */
function firstText(entry: Record<string, unknown>, names: readonly string[], max: number): string | undefined {
  for (const name of names) {
    const text = entry[name];
    const words = typeof text === "string" && cleaned(text, max);
    if (words) return words;
  }
  return undefined;
}

function scoreOf({ score, similarity, relevance }: Record<string, unknown>): number | undefined {
  // The first finite number decides, even when it is negative and the score is therefore dropped.
  const found = [score, similarity, relevance].find((value) => Number.isFinite(value));
  return typeof found === "number" && found >= 0 ? Math.round(Math.min(found, 1) * 1000) / 1000 : undefined;
}

function itemOf(entry: unknown): ResultItem | null {
  if (!isRecord(entry)) return null;
  const title = firstText(entry, ["title", "name"], 160);
  if (!title) return null;
  const summary = firstText(entry, ["summary", "snippet", "excerpt", "description"], 320);
  const type = firstText(entry, ["content_type", "type"], 40);
  const tags = (Array.isArray(entry["tags"]) ? entry["tags"] : [])
    .flatMap((tag) => (typeof tag === "string" && cleaned(tag, 32)) || [])
    .slice(0, MAX_TAGS);
  const score = scoreOf(entry);
  // Absent fields are left out instead of being set to undefined. The score is compared with
  // undefined because 0 is a score too.
  return {
    title,
    ...(summary && { summary }),
    ...(type && { type }),
    ...(tags.length > 0 && { tags }),
    ...(score !== undefined && { score }),
  };
}

/** What a widget gets of a tool's result: a few cleaned fields, never the result itself. */
export function toResultPayload(result: unknown, args: unknown): ResultPayload | "empty" | "unrecognised" {
  const text = textOfResult(result);
  if (text === null || text.length > MAX_TEXT) return "unrecognised";
  let list: unknown[] | null;
  try {
    list = findList(JSON.parse(withoutEnvelope(text)));
  } catch {
    return "unrecognised";
  }
  if (!list) return "unrecognised";
  if (list.length === 0) return "empty";
  // The first cut bounds the work and the second the result: 50 titled entries are read up to the
  // 40th and give 20 items.
  const items = list
    .slice(0, MAX_ENTRIES)
    .flatMap((entry) => itemOf(entry) ?? [])
    .slice(0, MAX_ITEMS);
  if (items.length === 0) return "unrecognised";
  const query = isRecord(args) && typeof args["query"] === "string" ? cleaned(args["query"], 120) : "";
  return { schema: "qor.results.v1", items, ...(query && { query }) };
}

const MAX_NOTIFICATION_BYTES = 48 * 1024;

/** The message that brings the results to a widget; null when it would be too large. */
export function toolResultNotification(payload: ResultPayload): object | null {
  const count = payload.items.length;
  const notification = {
    jsonrpc: "2.0",
    method: "ui/notifications/tool-result",
    params: {
      content: [{ type: "text", text: countText(count, "result") }],
      structuredContent: payload,
    },
  };
  const bytes = new TextEncoder().encode(JSON.stringify(notification)).length;
  return bytes > MAX_NOTIFICATION_BYTES ? null : notification;
}
