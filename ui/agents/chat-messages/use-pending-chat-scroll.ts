import { windowStore } from "@core";
import { useEffect } from "react";
import { asFields, isText } from "../wire-values";

const KEY = "qor:pendingChatScroll";
const MESSAGE_ID = /^[\w-]{1,64}$/;
const TRIES = 20;
const TRY_MS = 150;
const FOUND_MS = 2200;

/** The message of this conversation that a link leads to; asked for once. */
function takeTarget(conversationId: string): string | null {
  let target: unknown;
  try {
    target = JSON.parse(windowStore.get(KEY) ?? "null");
  } catch {
    return null;
  }
  const { conv, msg } = asFields(target) ?? {};
  if (!isText(msg) || conv !== conversationId) return null;
  windowStore.set(KEY, null);
  return MESSAGE_ID.test(msg) ? msg : null;
}

/** Goes to the message that a link names, now or when a link comes to the open conversation. */
export function usePendingChatScroll(conversationId: string | null, onFound: () => void): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller's function only lets go of the end
  useEffect(() => {
    if (!conversationId) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const find = (messageId: string, triesLeft: number) => {
      const message = document.querySelector(`[data-message-id="${messageId}"]`);
      if (!message) {
        if (triesLeft > 1) timer = setTimeout(find, TRY_MS, messageId, triesLeft - 1);
        return;
      }
      onFound();
      message.scrollIntoView({ behavior: "smooth", block: "center" });
      message.classList.add("found");
      timer = setTimeout(() => message.classList.remove("found"), FOUND_MS);
    };
    const follow = () => {
      const messageId = takeTarget(conversationId);
      if (!messageId) return;
      clearTimeout(timer);
      find(messageId, TRIES);
    };
    follow();
    window.addEventListener("qor:chat-scroll", follow);
    return () => {
      clearTimeout(timer);
      window.removeEventListener("qor:chat-scroll", follow);
    };
  }, [conversationId]);
}
