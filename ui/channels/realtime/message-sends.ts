import { bridge, idempotencyErrorText, newClientRequestId } from "@core";
import type { StoreApi } from "zustand/vanilla";
import {
  type ChannelMessage,
  type ChannelUser,
  markSendFailedByKey,
  NOTE_ID_PREFIX,
  OPTIMISTIC_ID_PREFIX,
  reconcileCommandAck,
  type SendOutcome,
} from "../record";
import type { LiveFrameOf } from "./channel-frames";
import type { ChannelSocketState } from "./channel-socket-state";
import { discardSend } from "./discarded-sends";
import { receiveMessage } from "./receive-message";
import { createTimers } from "./timers";
import { isUnsent, keepUnsentMessages, unsentMessages } from "./unsent-messages";

/** A send without acknowledgement or stored message has failed by then. */
export const SEND_CONFIRM_TIMEOUT_MS = 30_000;

export type MessageAuthor = Pick<ChannelUser, "id" | "name">;

export interface MessageSends {
  send(author: MessageAuthor, text: string, parentId?: string | null, alsoSendToChannel?: boolean): void;
  retry(id: string): void;
  /** Sends again what is still on its way: a connection that ended may have swallowed it. */
  repeat(): void;
  /** Brings back what was on its way, or had failed, when the channel was last left. */
  restore(): void;
  /** Removes a row that was not sent. */
  discard(id: string): void;
  acknowledge(ack: LiveFrameOf<"command_ack">): void;
  receive(frame: LiveFrameOf<"message">): void;
  /** Notes what the engine said. True when it refused the key itself, so that the send of that key has failed. */
  refuse(code: string, clientRequestId: unknown): boolean;
  clear(): void;
}

const clientId = (prefix: string, length: number) =>
  `${prefix}${Date.now()}_${Math.random()
    .toString(36)
    .slice(2, 2 + length)
    .padEnd(length, "0")}`;

function errorNote(code: string): ChannelMessage {
  const text = idempotencyErrorText(code) ?? (code.trim() || "Something went wrong.");
  return {
    id: clientId(NOTE_ID_PREFIX, 6),
    authorId: "system",
    authorType: "system",
    authorName: "System",
    content: `\u26a0\ufe0f ${text}`,
    mentions: [],
    createdAt: new Date().toISOString(),
    parentId: null,
    replyCount: 0,
  };
}

/** This user's messages on their way to the engine, shown from the first moment. */
export function createMessageSends(slug: string, store: StoreApi<ChannelSocketState>): MessageSends {
  const { getState, setState, subscribe } = store;
  const timers = createTimers();
  /** Nobody follows the channel: what its acknowledgements say is not heard, and the next visit sends again. */
  let isLeft = false;

  const change = (id: string, changes: Partial<ChannelMessage>) =>
    setState(({ messages }) => ({
      messages: messages.map((message) => (message.id === id ? { ...message, ...changes } : message)),
    }));
  const fail = (id: string) => change(id, { sendStatus: "failed" });
  /** A repeat goes out under the same key, so the engine stores the message once. */
  const post = ({ id, content, parentId, alsoSend, clientRequestId }: ChannelMessage) => {
    if (!isLeft) timers.start(id, SEND_CONFIRM_TIMEOUT_MS, () => fail(id));
    bridge()
      ?.sendMessage?.(slug, content, parentId, alsoSend, clientRequestId)
      .then(
        // Neither on a socket nor in the host's queue: nothing more will come of it.
        (answer) => answer?.ok === false && !answer.queued && fail(id),
        () => fail(id),
      );
  };
  const repeat = () => {
    for (const message of getState().messages) if (message.sendStatus === "sending") post(message);
  };
  let kept = getState().messages.filter(isUnsent);
  subscribe(({ messages }) => {
    const unsent = messages.filter(isUnsent);
    if (unsent.length === kept.length && unsent.every((row, index) => row === kept[index])) return;
    kept = unsent;
    keepUnsentMessages(slug, unsent);
  });
  const settle = (outcome: SendOutcome | undefined) => {
    if (!outcome) return;
    timers.cancel(outcome.tempId);
    setState({ messages: outcome.next });
  };

  return {
    send(author, text, parentId, alsoSendToChannel) {
      if (!bridge()?.sendMessage) return;
      const row: ChannelMessage = {
        id: clientId(OPTIMISTIC_ID_PREFIX, 5),
        authorId: author.id,
        authorType: "user",
        authorName: author.name,
        content: text,
        mentions: [],
        createdAt: new Date().toISOString(),
        parentId: parentId || null,
        replyCount: 0,
        sendStatus: "sending",
        clientRequestId: newClientRequestId(),
        ...(alsoSendToChannel && parentId && { alsoSend: true }),
      };
      setState(({ messages }) => ({ messages: [...messages, row] }));
      post(row);
    },

    retry(id) {
      const row = getState().messages.find((message) => message.id === id);
      if (!row) return;
      change(id, { sendStatus: "sending" });
      post(row);
    },

    repeat,

    restore() {
      isLeft = false;
      const { messages } = getState();
      const left = unsentMessages(slug).filter((row) => messages.every(({ id }) => id !== row.id));
      if (left.length) setState({ messages: [...left, ...messages] });
      repeat();
    },

    discard(id) {
      const key = getState().messages.find((message) => message.id === id)?.clientRequestId;
      if (key) discardSend(key);
      timers.cancel(id);
      setState(({ messages }) => ({ messages: messages.filter((message) => message.id !== id) }));
    },

    acknowledge: (ack) => settle(reconcileCommandAck(getState().messages, ack)),

    receive(frame) {
      const { next, tempId } = receiveMessage(getState().messages, frame);
      if (tempId) timers.cancel(tempId);
      setState({ messages: next });
    },

    refuse(code, clientRequestId) {
      const isKeyRefused = idempotencyErrorText(code) !== null;
      if (isKeyRefused) settle(markSendFailedByKey(getState().messages, clientRequestId));
      setState(({ messages }) => ({ messages: [...messages, errorNote(code)] }));
      return isKeyRefused;
    },

    clear() {
      isLeft = true;
      timers.clear();
    },
  };
}
