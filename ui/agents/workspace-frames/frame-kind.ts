/*
 * Decides from a tool's name and arguments whether its frame is a browser, an editor or a
 * terminal, and turns arguments and results into text for it. An address wins over the tool's
 * name, and both win over a file path.
 */
import { cutText } from "@core";
import { type Fields, isFilled, isText } from "../wire-values";
import type { WorkspaceFrame } from "./workspace-frame";

const PREVIEW_MAX = 120;
const WEB_TOOL = /browser|web|fetch|http|search|crawl|scrape|navigate|url/i;

/**
 * The order of the names decides, not the order of the arguments.
 */
const firstText = (args: Fields, names: readonly string[]): string | undefined =>
  names.map((name) => args[name]).find(isFilled);

/** Where a tool works: on a page, on a file, or somewhere else. */
export function frameKindFor(toolName: string, args: Fields): Pick<WorkspaceFrame, "kind" | "url" | "file"> {
  const url = firstText(args, ["url", "uri", "link", "href"]);
  // A search has no address, so its query stands there: web_search with q "tides" gives the url
  // "tides".
  if (url || WEB_TOOL.test(toolName)) return { kind: "browser", url: url ?? firstText(args, ["query", "q"]) };
  const file = firstText(args, ["path", "file_path", "filepath", "filename", "file"]);
  return file ? { kind: "editor", file } : { kind: "terminal" };
}

function jsonOf(value: unknown, indent?: number): string | undefined {
  // JSON.stringify throws on circular values and on BigInt.
  try {
    return JSON.stringify(value, null, indent);
  } catch {
    return undefined;
  }
}

/** A call's arguments on one line. */
export function truncateStepDetail(args: unknown): string | undefined {
  if (args === undefined || args === null) return undefined;
  const text = isText(args) ? args : jsonOf(args);
  if (!text) return undefined;
  return text.length > PREVIEW_MAX ? `${cutText(text, PREVIEW_MAX - 3)}…` : text;
}

/** The same, where having no arguments says nothing. */
export function frameArgsPreview(args: unknown): string | undefined {
  // Only an empty object is dropped; an empty list still shows as "[]".
  const text = truncateStepDetail(args);
  return text === "{}" ? undefined : text;
}

export function frameValueText(value: unknown): string {
  if (value === undefined || value === null) return "";
  return isText(value) ? value : (jsonOf(value, 2) ?? String(value));
}
