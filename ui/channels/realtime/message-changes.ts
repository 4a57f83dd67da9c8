import type { ChannelCommand } from "@shared/bridge";
import { timeToSend } from "@shared/message-length";
import { SEND_CONFIRM_TIMEOUT_MS } from "./message-sends";
import { refusalWords } from "./refusal-words";
import { createTimers } from "./timers";

/** What is asked of the engine over the socket and answered by a frame that everybody gets, or by an acknowledgement. */
export interface MessageChanges {
  /**
   * Resolves to whether it was done: a socket may look open and lead nowhere. Rejects with the engine's reason when it was
   * refused. `answer` is what `settle` will say of it; `silentMs` is for what an engine may take without a word.
   */
  make(frame: ChannelCommand, answer: string, silentMs?: number): Promise<boolean>;
  /** Sends again what is still on its way, after a connection that ended may have swallowed it. The host repeats deletions. */
  repeat(): void;
  /** Much is still coming in, and the engine's answers behind it: none of them is late. */
  waitOn(): void;
  settle(answer: string): void;
  /** A refusal does not say what it is for. */
  refuse(reason: string): void;
  /** Gives what was still on its way. */
  clear(): ChannelCommand[];
}

interface Change {
  frame: ChannelCommand;
  silentMs?: number;
  /** Answers to come: a message may be changed again before the first change was answered. */
  answers: number;
  resolve: (isMade: boolean) => void;
  reject: (refusal: Error) => void;
}

export function createMessageChanges(sendFrame: (frame: ChannelCommand) => Promise<boolean>): MessageChanges {
  const waiting = new Map<string, Change>();
  const timers = createTimers();
  const take = (answer: string) => {
    const change = waiting.get(answer);
    waiting.delete(answer);
    timers.cancel(answer);
    return change;
  };
  const expectAnswer = (answer: string, { frame, silentMs }: Change) => {
    const isTaken = silentMs !== undefined;
    const patience = SEND_CONFIRM_TIMEOUT_MS + timeToSend(frame);
    timers.start(answer, silentMs ?? patience, () => take(answer)?.resolve(isTaken));
  };
  return {
    make: (frame, answer, silentMs) =>
      new Promise((resolve, reject) => {
        const before = frame.type === "message_edit" ? waiting.get(answer) : undefined;
        const change: Change = {
          frame,
          silentMs,
          answers: (before?.answers ?? 0) + 1,
          resolve(isMade) {
            resolve(isMade);
            before?.resolve(isMade);
          },
          reject(refusal) {
            reject(refusal);
            before?.reject(refusal);
          },
        };
        waiting.set(answer, change);
        expectAnswer(answer, change);
        void sendFrame(frame).then((isSent) => {
          if (!isSent) take(answer)?.resolve(false);
        });
      }),
    repeat() {
      for (const change of waiting.values()) {
        if (change.frame.type === "message_delete") continue;
        change.answers = 1;
        void sendFrame(change.frame);
      }
    },
    waitOn() {
      for (const [answer, change] of waiting) expectAnswer(answer, change);
    },
    settle(answer) {
      const change = waiting.get(answer);
      if (change && --change.answers === 0) take(answer)?.resolve(true);
    },
    refuse(reason) {
      for (const answer of [...waiting.keys()]) take(answer)?.reject(new Error(refusalWords(reason)));
    },
    clear() {
      const left = [...waiting.values()].map(({ frame }) => frame);
      waiting.clear();
      timers.clear();
      return left;
    },
  };
}
