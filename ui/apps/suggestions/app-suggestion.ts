/*
 * Turns an agent's raw result into a suggestion that can be shown, and decides what may be done
 * with the app. parseAppSuggestion reads the fields, cleans the texts and gives up on the whole
 * when an essential part is absent, while lesser parts fall back to empty, null or false.
 * appSuggestionAction then picks the step for a user, and readReviewAppId reads back the id that a
 * review action puts into the navigation state, checking it once more.
 */
import { cutText, safePath, stripControlChars } from "@core";
import { isRecord } from "@shared/is-record";
import { isAppId } from "../registry/app-manifest";

/** An app that an agent recommends. */
export interface AppSuggestion {
  appId: string;
  name: string;
  description: string;
  publisher: { id: string; verified: true };
  toolCount: number | null;
  installed: boolean;
  reason: string;
  alternatives: readonly { appId: string; name: string }[];
}

export const APP_SUGGESTION_LIMITS = {
  name: 80,
  description: 300,
  reason: 300,
  publisherId: 128,
  alternatives: 3,
  rawText: 16_384,
};
const ALTERNATIVES_READ = 16;
const MAX_TOOLS = 10_000;

/**
 * Whitespace is folded before control characters are stripped, so a line break between words
 * leaves a space. The last trim removes a space that the cut may have left at the end. Anything
 * but a string becomes empty.
 */
const cleaned = (value: unknown, max: number): string =>
  typeof value === "string" ? cutText(stripControlChars(value.replace(/\s+/g, " ").trim()), max).trim() : "";

function fieldsOf(result: unknown): Record<string, unknown> | null {
  if (typeof result !== "string") return isRecord(result) ? result : null;
  if (result.length > APP_SUGGESTION_LIMITS.rawText) return null;
  try {
    const value: unknown = JSON.parse(result);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/**
 * The first usable name for an id wins, and the suggested app is left out. With A suggested, the
 * entries A, B, B, C, D, E leave B, C and D: the Map keeps their order and the limit of 3 cuts off
 * E.
 */
function alternativesOf(value: unknown, suggested: string): AppSuggestion["alternatives"] {
  const found = new Map<string, string>();
  for (const entry of Array.isArray(value) ? value.slice(0, ALTERNATIVES_READ) : []) {
    const { app_id: appId, name } = isRecord(entry) ? entry : {};
    const words = cleaned(name, APP_SUGGESTION_LIMITS.name);
    if (isAppId(appId) && words && appId !== suggested && !found.has(appId)) found.set(appId, words);
  }
  return [...found].slice(0, APP_SUGGESTION_LIMITS.alternatives).map(([appId, name]) => ({ appId, name }));
}

/** Null for anything that isn't a whole suggestion of a verified publisher's app. */
export function parseAppSuggestion(result: unknown): AppSuggestion | null {
  const fields = fieldsOf(result);
  if (fields?.["ok"] !== true || fields["kind"] !== "app_suggestion") return null;
  const { app_id: appId, publisher, tool_count: toolCount } = fields;
  const name = cleaned(fields["name"], APP_SUGGESTION_LIMITS.name);
  const reason = cleaned(fields["reason"], APP_SUGGESTION_LIMITS.reason);
  if (!isAppId(appId) || !name || !reason || !isRecord(publisher) || publisher["verified"] !== true) return null;
  const { id } = publisher;
  // Cut, a name could pass for another publisher's.
  const publisherId = cleaned(id, Number.POSITIVE_INFINITY);
  if (!publisherId || publisherId.length > APP_SUGGESTION_LIMITS.publisherId) return null;
  // A count out of range loses only itself: 10,000 is kept, while 10,001, -1 and 2.5 become null
  // and the suggestion stays.
  const isCount = typeof toolCount === "number" && Number.isInteger(toolCount);
  return {
    appId,
    name,
    description: cleaned(fields["description"], APP_SUGGESTION_LIMITS.description),
    publisher: { id: publisherId, verified: true },
    toolCount: isCount && toolCount >= 0 && toolCount <= MAX_TOOLS ? toolCount : null,
    installed: fields["installed"] === true,
    reason,
    alternatives: alternativesOf(fields["alternatives"], appId),
  };
}

/** The console's page of apps reads which one to review under this name. */
export const REVIEW_APP_STATE_KEY = "reviewAppId";

export type AppSuggestionAction =
  | { kind: "open"; path: string }
  | { kind: "review"; path: string; state: { [REVIEW_APP_STATE_KEY]: string } }
  | { kind: "none" };

/**
 * Installed is asked before the right to add, so opening an app does not depend on that right. The
 * id is checked first because it becomes part of a path.
 */
export function appSuggestionAction(appId: string, installed: boolean, canAdd: boolean): AppSuggestionAction {
  if (!isAppId(appId)) return { kind: "none" };
  if (installed) return { kind: "open", path: safePath`/apps/${appId}` };
  return canAdd
    ? { kind: "review", path: "/console/apps", state: { [REVIEW_APP_STATE_KEY]: appId } }
    : { kind: "none" };
}

export function readReviewAppId(state: unknown): string | null {
  const appId = isRecord(state) ? state[REVIEW_APP_STATE_KEY] : null;
  return isAppId(appId) ? appId : null;
}
