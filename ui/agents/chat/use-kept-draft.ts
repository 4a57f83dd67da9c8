import { localStore } from "@core";
import { useEffect } from "react";
import { type ChatThread, messageText, type ThreadState } from "../chat-thread";
import { parseDedicatedHostError } from "../dedicated-host";

const DRAFT = "qor:chat-draft:";
const SENT = "qor:chat-sent:";

/** What was sent and the engine has not begun to answer: it may never have got there. */
function unheard({ messages }: ThreadState): string {
  const [question, reply] = messages.slice(-2);
  if (question?.role !== "user" || reply?.id !== reply?.key || reply?.parts.length !== 0) return "";
  const { status } = reply;
  // The machine of an agent's owner may answer later all the same.
  const isLost = status.type === "failed" && !parseDedicatedHostError(status.error);
  return isLost || status.type === "running" ? messageText(question) : "";
}

/** Where each thread's texts are kept. A thread that was left goes on until its turn has ended. */
const places = new WeakMap<ChatThread, string>();

function write(place: string | undefined, draft: string, sent: string): void {
  if (place === undefined) return;
  localStore.set(DRAFT + place, draft || null);
  localStore.set(SENT + place, sent || null);
}

const keep = (thread: ChatThread): void =>
  write(places.get(thread), thread.draft.getState().text, unheard(thread.state.getState()));

/** What was sent comes back into the box, unless the engine has it: then only the beginning of its answer was lost. */
function read(place: string, { messages }: ThreadState): string {
  const sent = localStore.get(SENT + place);
  const last = messages.findLast(({ role }) => role === "user");
  const isHeard = last?.stored === true && messageText(last).trim() === sent?.trim();
  return [isHeard ? null : sent, localStore.get(DRAFT + place)].filter(Boolean).join("\n\n");
}

/** Keeps what is written to an agent over other chats and another start of the program, until the agent has it. */
export function useKeptDraft(
  thread: ChatThread,
  agent: string,
  projectId: string | null,
  conversationId: string | null,
) {
  const place = [agent, projectId ?? "", conversationId ?? ""].join("/");
  useEffect(() => {
    const before = places.get(thread);
    places.set(thread, place);
    if (before === undefined) {
      thread.draft.subscribe(() => keep(thread));
      thread.state.subscribe(() => keep(thread));
    } else if (before !== place) write(before, "", "");
    // What was just written counts, also when the chat has become another conversation meanwhile.
    if (thread.draft.getState().text || thread.isRunning) keep(thread);
    else thread.setDraft(read(place, thread.state.getState()));
  }, [thread, place]);
}
