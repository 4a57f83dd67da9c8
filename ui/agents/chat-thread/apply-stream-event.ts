/*
 * Folds the events of a reply's stream into its list of parts, one event at a time. Text,
 * reasoning and tool calls find their earlier part through `put` and replace it with a grown copy,
 * while data events are appended. Lists are never changed in place: `ChatThread` compares
 * references to see whether there is something to publish.
 */
import { type Fields, isText } from "../wire-values";
import type { TextPart, ThreadPart, ToolCallPart } from "./thread-message";

type Parts = readonly ThreadPart[];

const DATA = "data-";

/** Replaces the last part that fits, or adds one. */
function put<Part extends ThreadPart>(
  parts: Parts,
  fits: (part: ThreadPart) => part is Part,
  make: (before: Part | undefined) => ThreadPart,
): Parts {
  const at = parts.findLastIndex(fits);
  const before = parts[at];
  // No match gives index -1, and so undefined. The second `fits` narrows the type for `make`.
  if (before === undefined || !fits(before)) return [...parts, make(undefined)];
  return parts.with(at, make(before));
}

function grow(parts: Parts, type: TextPart["type"], id: unknown, delta: string): Parts {
  const partId = isText(id) ? id : "";
  const isSame = (part: ThreadPart): part is TextPart => part.type === type && part.partId === partId;
  // A start event adds an empty text, so it opens a part or leaves an existing one as it was. "At
  // the " and then "top" give "At the top".
  return put(parts, isSame, (before) => ({ type, partId, text: (before?.text ?? "") + delta }));
}

function call(parts: Parts, event: Fields, changes: Partial<ToolCallPart>): Parts {
  const { toolCallId, toolName } = event;
  if (!isText(toolCallId)) return parts;
  const isSame = (part: ThreadPart): part is ToolCallPart =>
    part.type === "tool-call" && part.toolCallId === toolCallId;
  // The order of the spreads matters: `before` keeps what earlier events brought, and `changes`
  // comes last, so that even an undefined `errorText` clears an old failure.
  return put(parts, isSame, (before) => ({
    type: "tool-call",
    toolCallId,
    ...before,
    toolName: isText(toolName) ? toolName : (before?.toolName ?? "tool"),
    ...changes,
  }));
}

/** The parts of a reply after one more event of its stream; the same list when it says nothing of them. */
export function applyStreamEvent(parts: Parts, event: Fields): Parts {
  const { type, id, delta, data, transient } = event;
  switch (type) {
    case "text-start":
      return grow(parts, "text", id, "");
    case "text-delta":
      return isText(delta) ? grow(parts, "text", id, delta) : parts;
    case "reasoning-start":
      return grow(parts, "reasoning", id, "");
    case "reasoning-delta":
      return isText(delta) ? grow(parts, "reasoning", id, delta) : parts;
    case "tool-input-start":
      return call(parts, event, {});
    case "tool-input-available":
      return call(parts, event, { args: event["input"] });
    // A missing output becomes null, because `callOutcome` takes undefined for a call without a
    // result.
    case "tool-output-available":
      // A later result takes the place of an earlier one, also of a failure.
      return call(parts, event, { result: event["output"] ?? null, errorText: undefined });
    case "tool-output-error":
      return call(parts, event, { errorText: String(event["errorText"] ?? "") });
    case "tool-input-error":
      return call(parts, event, { args: event["input"], errorText: String(event["errorText"] ?? "") });
  }
  if (!isText(type) || !type.startsWith(DATA) || transient === true) return parts;
  return [...parts, { type: "data", name: type.slice(DATA.length), data }];
}
