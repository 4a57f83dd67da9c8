import { windowStore } from "@core";
import { useEffect } from "react";
import { appSlot } from "../app-slot";
import type { ChatThread } from "../chat-thread";
import { asFields, isText } from "../wire-values";

const FRESH_MS = 60_000;

/** The text that another screen has left for this agent's message box. It is taken once, and only while it is fresh. */
function takePrefill(slug: string): string | null {
  const key = `qor:chatPrefill:${slug}`;
  const staged = windowStore.get(key);
  if (staged === null) return null;
  windowStore.set(key, null);
  try {
    const { slug: target, text, at, appId } = asFields(JSON.parse(staged)) ?? {};
    const isFresh = typeof at === "number" && Math.abs(Date.now() - at) <= FRESH_MS;
    // The app may have been taken away since, or another one may answer to the same name.
    const isMeant = target === slug && (!isText(appId) || appSlot.parts?.isAgentOf(slug, appId) === true);
    return isFresh && isMeant && isText(text) ? text : null;
  } catch {
    return null;
  }
}

/** Never overwrites what the user has written. */
export function useChatPrefill(slug: string, thread: ChatThread): void {
  useEffect(() => {
    const take = () => {
      const text = takePrefill(slug);
      if (text && !thread.draft.getState().text.includes(text)) thread.addToDraft(text);
    };
    take();
    window.addEventListener("qor:chat-prefill", take);
    return () => window.removeEventListener("qor:chat-prefill", take);
  }, [slug, thread]);
}
