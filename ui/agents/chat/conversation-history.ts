import { fetchWithTimeout, listOf, parseEngineTime, safePath } from "@core";
import type { ThreadMessage, ToolCallPart } from "../chat-thread";
import { isProposal } from "../tool-calls/is-proposal";
import { asFields, isFilled, isText } from "../wire-values";

/** What an agent has proposed can be decided until it expires, so it has to be there when the user comes back. */
function storedProposals(messageId: string, toolCalls: unknown): ToolCallPart[] {
  if (!isFilled(toolCalls)) return [];
  let calls: unknown;
  try {
    calls = JSON.parse(toolCalls);
  } catch {
    return [];
  }
  return listOf(calls).flatMap((call, index) => {
    const { tool, args, result } = asFields(call) ?? {};
    if (!isFilled(tool) || !isProposal(tool, result)) return [];
    return [{ type: "tool-call", toolCallId: `${messageId}:${index}`, toolName: tool, args, result }];
  });
}

/** The stored messages that a chat shows, in their order, and before them what stands in other versions. */
export function threadMessages(rows: readonly unknown[]): ThreadMessage[] {
  return rows.flatMap((row) => {
    const { id, role, content, created_at: createdAt, tool_calls: toolCalls, follows } = asFields(row) ?? {};
    if ((role !== "user" && role !== "assistant") || !isFilled(id) || !isFilled(content)) return [];
    return [
      {
        key: id,
        id,
        role,
        parts: [...storedProposals(id, toolCalls), { type: "text", text: content }],
        status: { type: "complete" },
        createdAt: (isText(createdAt) && parseEngineTime(createdAt)) || Date.now(),
        stored: true,
        ...((isText(follows) || follows === null) && { follows }),
      },
    ];
  });
}

const MOST = 200;

/** The latest messages of a conversation, oldest first; null when they cannot be had. Other versions come before them. */
export async function fetchConversationRows(conversationId: string, most = MOST): Promise<unknown[] | null> {
  try {
    const path = safePath`/api/conversations/${conversationId}/messages?limit=${most}&order=desc`;
    const response = await fetchWithTimeout(path);
    const { messages, versions } = (response.ok && asFields(await response.json())) || {};
    if (!Array.isArray(messages)) return null;
    // The beginning of a long conversation is not there, and so no other version of it.
    const isWhole = messages.length < most;
    return [...listOf(versions).filter((row) => isWhole || asFields(row)?.["follows"]), ...messages];
  } catch {
    return null;
  }
}
