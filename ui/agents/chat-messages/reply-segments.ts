import type { DataPart, TextPart, ThreadPart, ToolCallPart } from "../chat-thread";
import type { WorkObjectRef } from "../text/link-policy";
import { needsOwnCard, parseEntityEnvelope } from "../tool-calls";
import { asFields } from "../wire-values";

/** A reply as it is drawn: the calls that follow each other stand on one line in the gutter. */
export type ReplySegment =
  | { kind: "text"; part: TextPart }
  | { kind: "calls"; parts: (TextPart | ToolCallPart)[] }
  | { kind: "card"; part: ToolCallPart }
  | { kind: "objects"; refs: WorkObjectRef[] }
  | { kind: "data"; part: DataPart };

export function replySegments(parts: readonly ThreadPart[]): ReplySegment[] {
  const segments: ReplySegment[] = [];
  for (const part of parts) {
    const last = segments.at(-1);
    if (part.type === "data") segments.push({ kind: "data", part });
    else if (part.type === "text") segments.push({ kind: "text", part });
    else if (part.type === "tool-call" && needsOwnCard(part.toolName, part.result))
      segments.push({ kind: "card", part });
    else if (last?.kind === "calls") last.parts.push(part);
    else segments.push({ kind: "calls", parts: [part] });
    const refs = part.type === "tool-call" ? parseEntityEnvelope(part.result, part.toolName) : [];
    if (refs.length) segments.push({ kind: "objects", refs });
  }
  return segments;
}

/** Whether the last thing that a reply says is a question or a call that a person has to answer. */
export function waitsForPerson(parts: readonly ThreadPart[]): boolean {
  const last = parts.at(-1);
  if (last?.type !== "tool-call") return false;
  const { status, approval_required: needsApproval } = asFields(last.result) ?? {};
  return status === "waiting_for_user" || needsApproval === true;
}
