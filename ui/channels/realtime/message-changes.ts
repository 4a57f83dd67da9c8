import type { ChannelCommand } from "@shared/bridge";
import { SEND_CONFIRM_TIMEOUT_MS } from "./message-sends";
import { createTimers } from "./timers";

type ChangeFrame = "message_edited" | "message_deleted";

/** Changes of messages that are there already. The engine acknowledges none; that it tells everybody is the answer. */
export interface MessageChanges {
  /** Resolves to whether the change was made: a socket may look open and lead nowhere. */
  make(command: ChannelCommand, messageId: string, answer: ChangeFrame): Promise<boolean>;
  /** Sends again what is still on its way, after a connection that ended may have swallowed it. */
  repeat(): void;
  settle(answer: ChangeFrame, messageId: string): void;
  /** A refusal does not say which change it is for. */
  refuse(): void;
  clear(): void;
}

export function createMessageChanges(sendFrame: (frame: ChannelCommand) => Promise<boolean>): MessageChanges {
  const waiting = new Map<string, { frame: ChannelCommand; tell: (isMade: boolean) => void }>();
  const timers = createTimers();
  const end = (name: string, isMade: boolean) => {
    const change = waiting.get(name);
    waiting.delete(name);
    timers.cancel(name);
    change?.tell(isMade);
  };
  return {
    make: (command, messageId, answer) =>
      new Promise((resolve) => {
        const name = `${answer}:${messageId}`;
        const frame = { ...command, messageId };
        waiting.set(name, { frame, tell: resolve });
        timers.start(name, SEND_CONFIRM_TIMEOUT_MS, () => end(name, false));
        void sendFrame(frame).then((isSent) => {
          if (!isSent) end(name, false);
        });
      }),
    repeat() {
      for (const { frame } of waiting.values()) void sendFrame(frame);
    },
    settle: (answer, messageId) => end(`${answer}:${messageId}`, true),
    refuse() {
      for (const name of [...waiting.keys()]) end(name, false);
    },
    clear() {
      waiting.clear();
      timers.clear();
    },
  };
}
