/*
 * Translates the messages of Claude Code into the short news that pages receive, and failure texts
 * into a few codes. The messages are read as unknown data: each field is checked or turned into
 * text before use, and a message of no known shape gives an empty list. Text from tool results
 * passes through `summarize`, which hides the folder's path and limits the length.
 */
import { isRecord, type UnknownRecord } from "../../shared/is-record";
import type { CodePermissionKind, CodePermissionPayload, DenyReason } from "./code-session-policy";

/** What pages hear of a session, and how Claude Code's own messages become that. */

export type PermissionOutcome = "allowed" | "denied" | "auto-denied" | "timeout" | "cancelled";
export type EndReason = "completed" | "cancelled" | "idle" | "app-quit" | "error";
export type EndCode = "claude-needs-login" | "claude-not-installed" | "session-error";

export type SessionNews =
  | { type: "session-start"; mode: string; label: string }
  | { type: "session-ready" }
  | { type: "text-delta"; text: string }
  | { type: "tool-start"; toolUseId: string; tool: string }
  | { type: "tool-auto-allowed"; tool: string; toolUseId: string | null }
  | { type: "permission-auto-denied"; tool: string; toolUseId: string | null; reason: DenyReason }
  | {
      type: "permission-request";
      requestId: string;
      kind: CodePermissionKind;
      tool: string;
      toolUseId: string | null;
      payload: CodePermissionPayload;
      /**
       * With `requestId` a page can match the later `permission-resolved` to this request.
       */
      expiresAt: number;
    }
  | { type: "permission-resolved"; requestId: string; outcome: PermissionOutcome }
  | { type: "tool-result"; toolUseId: string; ok: boolean; summary: string }
  | { type: "turn-end"; ok: boolean; subtype: string; denials: number }
  | { type: "session-end"; reason: EndReason; code?: EndCode };

const SUMMARY_CHARS = 500;
const TOOL_NAME_CHARS = 80;

export const shortToolName = (name: unknown) => textOf(name).slice(0, TOOL_NAME_CHARS);
/**
 * Missing values become "" instead of the words "undefined" or "null", which `String` would give.
 */
const textOf = (value: unknown) => (value === undefined || value === null ? "" : String(value));
/**
 * An empty record in place of anything else lets nested fields be read without a check at each
 * level.
 */
const recordOf = (value: unknown): UnknownRecord => (isRecord(value) ? value : {});

/** Pages never see where the folder lies. */
export function summarize(content: unknown, rootReal: string): string {
  // Content is either plain text or a list of blocks. A block without text, such as an image, adds
  // only a blank, which is collapsed below.
  const texts = Array.isArray(content)
    ? content.map((block) => (isRecord(block) && typeof block.text === "string" ? block.text : ""))
    : [typeof content === "string" ? content : ""];
  // The path is replaced before blanks are collapsed and before the text is cut. Otherwise a path
  // with two blanks in a row would no longer match, and one cut in half at the limit would show
  // its beginning.
  const summary = texts.join(" ").replaceAll(rootReal, "<root>").replace(/\s+/g, " ").trim();
  // A text of 501 characters becomes 500 and three dots, so a summary can be 503 long.
  return summary.length > SUMMARY_CHARS ? `${summary.slice(0, SUMMARY_CHARS)}...` : summary;
}

/** The news in a message of Claude Code; most messages hold none. */
export function newsIn(message: UnknownRecord, rootReal: string): SessionNews[] {
  if (message.type === "system" && message.subtype === "init") return [{ type: "session-ready" }];
  if (message.type === "stream_event") {
    const event = recordOf(message.event);
    const { type, text } = recordOf(event.delta);
    if (event.type === "content_block_delta" && type === "text_delta" && typeof text === "string")
      return [{ type: "text-delta", text }];
    // Events of other types have no `content_block`. The record is empty for them and the test
    // below fails quietly.
    const block = recordOf(event.content_block);
    if (event.type === "content_block_start" && block.type === "tool_use")
      return [{ type: "tool-start", toolUseId: textOf(block.id), tool: shortToolName(block.name) }];
  }
  if (message.type === "user") {
    const { content } = recordOf(message.message);
    // Results of tools come back inside messages of type "user", and one message may hold several,
    // each of which becomes its own news.
    const results = Array.isArray(content) ? content.map(recordOf).filter(({ type }) => type === "tool_result") : [];
    // Only an explicit `true` marks a failure; a block without `is_error` counts as ok.
    return results.map((block) => ({
      type: "tool-result",
      toolUseId: textOf(block.tool_use_id),
      ok: block.is_error !== true,
      summary: summarize(block.content, rootReal),
    }));
  }
  if (message.type === "result") {
    const { permission_denials: denials } = message;
    const count = Array.isArray(denials) ? denials.length : 0;
    return [{ type: "turn-end", ok: message.is_error !== true, subtype: textOf(message.subtype), denials: count }];
  }
  return [];
}

/** What a turn says of its own failure; "" for one that went well. */
export function failureIn(message: UnknownRecord): string {
  if (message.type !== "result" || message.is_error !== true) return "";
  const { result, errors } = message;
  // Both places are joined, since `classifyError` searches the text as a whole and does not care
  // where a sign stood.
  return [result, ...(Array.isArray(errors) ? errors : [])].map(textOf).join(" ");
}

/** `text` is everything that is known of the failure. */
export function classifyError(text: string): EndCode {
  const said = text.toLowerCase();
  const hasAny = (...signs: string[]) => signs.some((sign) => said.includes(sign));
  // Signs of a missing login are looked for first, so a text with both "authentication" and "not
  // found" asks for a login. "spawn claude ENOENT" has none of them and becomes
  // `claude-not-installed`.
  if (hasAny("not logged in", "please run /login", "invalid api key", "authentication")) return "claude-needs-login";
  return hasAny("enoent", "not found") ? "claude-not-installed" : "session-error";
}
