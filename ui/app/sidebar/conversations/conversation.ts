import { isDefaultSidebarPrefs, listOf, recordOf, type SidebarPrefs, safePath, textOf } from "@core";
import { sidebarFilterSort } from "../rows/sidebar-filter-sort";

/** A conversation with an agent, as the lists have it. */
export interface Conversation {
  id: string;
  /** Empty until the engine has named it. */
  title: string;
  /** "pinned", "active" or "archived". */
  status: string;
  unread: boolean;
}

export const conversationPath = (id: string): string => safePath`/api/conversations/${id}`;

export const conversationName = ({ title }: Conversation): string => title || "Untitled";

export function normaliseConversationList(answer: unknown): Conversation[] {
  return listOf(recordOf(answer)["conversations"]).flatMap((entry) => {
    const { id, title, status, unread } = recordOf(entry);
    if (typeof id !== "string") return [];
    return [{ id, title: textOf(title) ?? "", status: textOf(status) ?? "active", unread: unread === true }];
  });
}

/** Whether the engine keeps what the user has read; nobody knows before the first list that is not empty. */
export type UnreadSupport = "unknown" | "yes" | "no";

export function detectUnreadSupport(answer: unknown, before: UnreadSupport): UnreadSupport {
  const conversations = listOf(recordOf(answer)["conversations"]);
  if (conversations.length === 0) return before;
  return conversations.some((entry) => "unread" in recordOf(entry)) ? "yes" : "no";
}

/** The engine's order, unless the user has chosen what the sidebar lists and how. */
export function arrangeConversations(
  conversations: readonly Conversation[],
  activeId: string | null,
  prefs: SidebarPrefs,
): readonly Conversation[] {
  if (isDefaultSidebarPrefs(prefs)) return conversations;
  return sidebarFilterSort(
    conversations,
    ({ id, title, status, unread }) => ({
      name: title,
      unread: Number(unread),
      pinned: status === "pinned",
      active: id === activeId,
    }),
    prefs,
  );
}

/** The first rows, and the open one in any case. */
export function firstConversations(rows: readonly Conversation[], limit: number, activeId: string | null) {
  return rows.filter(({ id }, at) => at < limit || id === activeId);
}
