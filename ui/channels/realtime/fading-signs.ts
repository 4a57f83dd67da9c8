import type { StoreApi } from "zustand/vanilla";
import type { LiveFrameOf } from "./channel-frames";
import { type ChannelSocketState, withEntry, withoutEntry } from "./channel-socket-state";
import { createTimers } from "./timers";

const TYPING_TTL_MS = 3_000;
const TOOL_RESULT_TTL_MS = 3_000;
const TYPING_LAG_MS = 600;

/** What a channel shows only for a moment: who else is typing, and which tool an agent has just used. */
export interface FadingSigns {
  typing(frame: LiveFrameOf<"typing">): void;
  wrote(frame: LiveFrameOf<"message">): void;
  usedTool(frame: LiveFrameOf<"agent_tool_result">): void;
  clear(): void;
}

export function createFadingSigns({ setState }: StoreApi<ChannelSocketState>): FadingSigns {
  const timers = createTimers();
  const stopTyping = (typist: string) =>
    setState((state) =>
      state.typingUsers.has(typist) ? { typingUsers: withoutEntry(state.typingUsers, typist) } : state,
    );
  return {
    typing({ userId, userName, parentId }) {
      // The sign lags behind the keys: right after a message it still speaks of that message.
      if (timers.has(`wrote:${userId}`)) return;
      setState(({ typingUsers }) => ({ typingUsers: withEntry(typingUsers, userId, { name: userName, parentId }) }));
      const name = `typing:${userId}`;
      if (!timers.has(name)) timers.start(name, TYPING_TTL_MS, () => stopTyping(userId));
    },
    wrote({ authorType, authorId }) {
      if (authorType === "user") timers.start(`wrote:${authorId}`, TYPING_LAG_MS, () => undefined);
      stopTyping(authorId);
    },
    usedTool({ agentSlug, toolName }) {
      timers.start(`tool:${agentSlug}`, TOOL_RESULT_TTL_MS, () =>
        setState(({ activeToolCalls }) =>
          activeToolCalls.get(agentSlug)?.toolName === toolName
            ? { activeToolCalls: withoutEntry(activeToolCalls, agentSlug) }
            : {},
        ),
      );
    },
    clear: timers.clear,
  };
}
