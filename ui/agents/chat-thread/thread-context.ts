import { createContext, useContext } from "react";
import { useStore } from "zustand";
import { ChatThread, type ThreadDraft, type ThreadState } from "./chat-thread";

export const ChatThreadContext = createContext<ChatThread>(new ChatThread([]));

export const useChatThread = (): ChatThread => useContext(ChatThreadContext);

/** A part of what the thread holds; the same value until that part changes. */
export const useThreadState = <T>(select: (state: ThreadState) => T): T => useStore(useChatThread().state, select);

export const useDraft = (): ThreadDraft => useStore(useChatThread().draft);
