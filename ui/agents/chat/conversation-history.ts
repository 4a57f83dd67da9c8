import { fetchWithTimeout } from "@core";
import type { ThreadMessage } from "../chat-thread";
import { parseEngineTime } from "../parse-engine-time";
import { asFields, asList, isFilled, isText } from "../wire-values";

/** The stored messages that a chat shows, in their order. */
export function threadMessages(rows: readonly unknown[]): ThreadMessage[] {
  return rows.flatMap((row) => {
    const { id, role, content, created_at: createdAt } = asFields(row) ?? {};
    if ((role !== "user" && role !== "assistant") || !isFilled(id) || !isFilled(content)) return [];
    return [
      {
        key: id,
        id,
        role,
        parts: [{ type: "text", text: content }],
        status: { type: "complete" },
        createdAt: (isText(createdAt) && parseEngineTime(createdAt)) || Date.now(),
        stored: true,
      },
    ];
  });
}

/** The latest messages of a conversation, oldest first; null when they cannot be had. */
export async function fetchConversationRows(conversationId: string): Promise<unknown[] | null> {
  try {
    const path = `/api/conversations/${encodeURIComponent(conversationId)}/messages?limit=200&order=desc`;
    const response = await fetchWithTimeout(path);
    const rows = response.ok ? asFields(await response.json())?.["messages"] : null;
    return Array.isArray(rows) ? asList(rows) : null;
  } catch {
    return null;
  }
}
