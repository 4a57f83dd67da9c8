import { localStore } from "@core";
import { useEffect } from "react";
import { type ChatThread, messageText, type ThreadState } from "../chat-thread";
import { parseDedicatedHostError } from "../dedicated-host";

const KEY_PREFIX = "qor:chat-draft:";

/** What was sent and the engine has not begun to answer: it may never have got there. */
function unheard({ messages }: ThreadState): string {
  const [question, reply] = messages.slice(-2);
  if (question?.role !== "user" || reply?.id !== reply?.key || reply?.parts.length !== 0) return "";
  const { status } = reply;
  // The machine of an agent's owner may answer later all the same.
  const isLost = status.type === "failed" && !parseDedicatedHostError(status.error);
  return isLost || status.type === "running" ? messageText(question) : "";
}

/** Where each thread's text is kept. A thread that was left goes on until its turn has ended. */
const places = new WeakMap<ChatThread, string>();

function keep(thread: ChatThread): void {
  const place = places.get(thread);
  const text = [unheard(thread.state.getState()), thread.draft.getState().text].filter(Boolean).join("\n\n");
  if (place) localStore.set(place, text || null);
}

/** Keeps what is written to an agent over other chats and another start of the program, until the agent has it. */
export function useKeptDraft(
  thread: ChatThread,
  agent: string,
  projectId: string | null,
  conversationId: string | null,
) {
  const place = KEY_PREFIX + [agent, projectId ?? "", conversationId ?? ""].join("/");
  useEffect(() => {
    const before = places.get(thread);
    places.set(thread, place);
    if (before === undefined) {
      thread.draft.subscribe(() => keep(thread));
      thread.state.subscribe(() => keep(thread));
    } else if (before !== place) localStore.set(before, null);
    // What was just written counts, also when the chat has become another conversation meanwhile.
    if (thread.draft.getState().text || thread.isRunning) keep(thread);
    else thread.setDraft(localStore.get(place) ?? "");
  }, [thread, place]);
}
