/*
 * Loads the list of an agent's conversations and gives back that list together with the actions on
 * each one. A load builds its path from agent, project and query, lets the answer tell whether the
 * engine keeps unread marks, and hands the parsed list to useLoaded. Pinning, archiving and
 * deleting change the local list only after the engine has agreed, while renaming changes it
 * first. The read marks work on the same loaded list and the same writes.
 */
import { requestJson, useLoaded, useLooksAgain, useWrites } from "@core";
import { useState } from "react";
import {
  type Conversation,
  conversationPath,
  detectUnreadSupport,
  normaliseConversationList,
  type UnreadSupport,
} from "./conversation";
import { useReadMarks } from "./use-read-marks";

export interface ConversationsOf {
  agentId: string | null;
  projectId: string | null;
  /** What to search for; empty for all. */
  query: string;
  activeId: string | null;
}

/**
 * With agent "a1", project "p1" and query "ab c" this gives
 * /api/conversations/search/a1?q=ab+c&projectId=p1. An empty query or a null project spreads to
 * nothing, and with neither the question mark goes too.
 */
function listPath({ agentId, projectId, query }: { agentId: string; projectId: string | null; query: string }) {
  const search = new URLSearchParams({ ...(query && { q: query }), ...(projectId && { projectId }) }).toString();
  return `/api/conversations/${query ? "search" : "agent"}/${encodeURIComponent(agentId)}${search && `?${search}`}`;
}

const withChange = (id: string, change: Partial<Conversation>) => (list: Conversation[]) =>
  list.map((conversation) => (conversation.id === id ? { ...conversation, ...change } : conversation));

const without = (id: string) => (list: Conversation[]) => list.filter((conversation) => conversation.id !== id);

/** The conversations with an agent, in a project or in none, and what can be done with each. */
export function useConversations({ agentId, projectId, query, activeId }: ConversationsOf) {
  const [unreadSupport, setUnreadSupport] = useState<UnreadSupport>("unknown");
  const loaded = useLoaded(
    agentId ? { agentId, projectId, query } : null,
    async (chosen, signal) => {
      const answer = await requestJson(listPath(chosen), { signal });
      // The updater form matters: an empty list keeps the answer that an earlier list gave.
      setUnreadSupport((before) => detectUnreadSupport(answer, before));
      return normaliseConversationList(answer);
    },
    { owner: [agentId, projectId] },
  );
  const { change } = loaded;
  useLooksAgain(() => void loaded.reload({ quiet: true }));
  const writes = useWrites();
  const marks = useReadMarks({ loaded, activeId, unreadSupport, writes });

  const put = (id: string, what: "status" | "title", value: string, failure: string) =>
    requestJson(`${conversationPath(id)}/${what}`, { method: "PUT", json: { [what]: value }, failure });

  return {
    loaded,
    writes,
    ...marks,
    togglePin({ id, status }: Conversation) {
      // Anything that is not pinned becomes pinned, an archived one too.
      const next = status === "pinned" ? "active" : "pinned";
      const failure = next === "pinned" ? "Could not pin the conversation." : "Could not unpin the conversation.";
      void writes.write(
        id,
        () => put(id, "status", next, failure),
        () => change(withChange(id, { status: next })),
      );
    },
    archive({ id }: Conversation, onGone: () => void) {
      const send = () => put(id, "status", "archived", "Could not archive the conversation.");
      void writes.write(id, send, () => {
        // Runs before the row leaves the list, and neither happens if the engine refuses.
        onGone();
        change(without(id));
      });
    },
    remove({ id }: Conversation, onGone: () => void) {
      const send = () =>
        requestJson(conversationPath(id), { method: "DELETE", failure: "Could not delete the conversation." });
      void writes.write(id, send, () => {
        onGone();
        change(without(id));
      });
    },
    async rename({ id, title: before }: Conversation, title: string) {
      // Shown at once; the title from before the call comes back if the write fails.
      change(withChange(id, { title }));
      const send = () => put(id, "title", title, "Could not rename the conversation.");
      if (!(await writes.write(id, send))) change(withChange(id, { title: before }));
    },
  };
}

export type Conversations = ReturnType<typeof useConversations>;
