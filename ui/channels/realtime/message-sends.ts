import { bridge, idempotencyErrorText, newClientRequestId } from "@core";
import type { MessagePicture } from "@shared/bridge";
import { timeToSend } from "@shared/message-length";
import type { StoreApi } from "zustand/vanilla";
import {
  ackedMessageId,
  type ChannelMessage,
  findOptimisticByKey,
  markSendFailedByKey,
  OPTIMISTIC_ID_PREFIX,
  reconcileCommandAck,
  type SendOutcome,
  settleWaiting,
} from "../record";
import { withoutMessages } from "./apply-frame";
import type { LiveFrameOf } from "./channel-frames";
import type { ChannelSocketState } from "./channel-socket-state";
import { discardSend } from "./discarded-sends";
import { clientId, errorNote } from "./error-note";
import { giveBackReply } from "./lost-replies";
import { receiveMessage } from "./receive-message";
import { createTimers } from "./timers";
import { attachmentOf, isUnsent, lastUnsent, type MessageAuthor, pictureOf, withKeptMessages } from "./unsent-messages";

/** While there is a connection, a send without acknowledgement or stored message has failed by then. */
export const SEND_CONFIRM_TIMEOUT_MS = 30_000;

/** `keptAs` is the name under which the host has it, `file` what shows until it has arrived. */
export type SentPicture = MessagePicture & { keptAs?: string | undefined; file?: Blob };

export interface MessageSends {
  /** Gives the key under which it goes out. */
  send(
    author: MessageAuthor,
    text: string,
    parentId?: string | null,
    alsoSendToChannel?: boolean,
    pictures?: SentPicture[],
  ): string;
  retry(id: string): void;
  /** Shows what the host keeps for this channel: it sends all of that by itself, whatever became of the page. */
  restore(author: MessageAuthor): void;
  /** Removes a row that was not sent. */
  discard(id: string): void;
  acknowledge(ack: LiveFrameOf<"command_ack">): void;
  receive(frame: LiveFrameOf<"message">): void;
  /** What was missed still comes in, and the engine's answers behind it: none of them is late. */
  waitOn(): void;
  /** These of a message's pictures do not go out with it. False when it is not shown. */
  dropPictures(frame: LiveFrameOf<"pictures_refused">): boolean;
  /** Notes what the engine said. True when it refused the key itself, so that the send of that key has failed. */
  refuse(code: string, clientRequestId: unknown): boolean;
  clear(): void;
}

/** This user's messages on their way to the engine, shown from the first moment. */
export function createMessageSends(slug: string, store: StoreApi<ChannelSocketState>): MessageSends {
  const { getState, setState, subscribe } = store;
  const timers = createTimers();
  /** Nobody follows the channel: what its acknowledgements say is not heard. */
  let isLeft = false;

  const change = (id: string, changes: Partial<ChannelMessage>) =>
    setState(({ messages }) => ({
      messages: messages.map((message) => (message.id === id ? { ...message, ...changes } : message)),
    }));
  const fail = (id: string) => change(id, { sendStatus: "failed" });
  /**
   * The host sends one after the other, so only the first can be late. Without a connection no time passes, and pictures may
   * take as long as the line needs: the host tells what becomes of them.
   */
  const expectConfirmations = () => {
    timers.clear();
    if (isLeft || !getState().connected) return;
    const first = getState().messages.find(({ sendStatus }) => sendStatus === "sending");
    if (!first || first.attachments?.length) return;
    timers.start(first.id, SEND_CONFIRM_TIMEOUT_MS + timeToSend(first.content), () => {
      fail(first.id);
      expectConfirmations();
    });
  };
  /** The host keeps it and sends it until the engine has answered. A repeat goes out under the same key, so it is stored once. */
  const post = (
    row: ChannelMessage,
    pictures: SentPicture[] = [],
    byName = pictures.some(({ keptAs }) => keptAs),
  ): void => {
    const { id, content, parentId, alsoSend, clientRequestId } = row;
    expectConfirmations();
    const sent = pictures.map(({ keptAs, file, ...picture }) => ({
      ...picture,
      content: (byName && keptAs) || picture.content,
    }));
    bridge()
      ?.sendMessage?.(slug, content, parentId, alsoSend, clientRequestId, sent.length ? sent : undefined)
      .then(
        (answer) => {
          if (answer?.ok !== false || answer.queued) return;
          // The host may no longer have what it was only told the name of.
          if (byName) post(row, pictures, false);
          // Neither on a socket nor in its queue: nothing more will come of it.
          else fail(id);
        },
        () => fail(id),
      );
  };
  subscribe(({ messages, connected }, before) => {
    if (connected !== before.connected) expectConfirmations();
    if (messages === before.messages) return;
    const unsent = messages.filter(isUnsent);
    if (unsent.length || lastUnsent.has(slug)) lastUnsent.set(slug, unsent);
  });
  const settle = (outcome: SendOutcome | undefined) => {
    if (!outcome) return;
    setState({ messages: outcome.next });
    expectConfirmations();
  };
  const withoutRow = (id: string) =>
    setState(({ messages }) => ({ messages: messages.filter((message) => message.id !== id) }));
  const giveBack = (key: string) =>
    void giveBackReply(slug, key).then((isGivenBack) => {
      if (isGivenBack)
        setState(({ messages }) => ({
          messages: messages.filter((row) => !isUnsent(row) || row.clientRequestId !== key),
        }));
    });

  return {
    send(author, text, parentId, alsoSendToChannel, pictures = []) {
      const clientRequestId = newClientRequestId();
      if (!bridge()?.sendMessage) return clientRequestId;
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
        clientRequestId,
        ...(alsoSendToChannel && parentId && { alsoSend: true }),
        ...(pictures.length > 0 && { attachments: pictures.map(({ keptAs, ...picture }) => attachmentOf(picture)) }),
      };
      setState(({ messages }) => ({ messages: [...messages, row] }));
      post(row, pictures);
      return clientRequestId;
    },

    retry(id) {
      const row = getState().messages.find((message) => message.id === id);
      if (!row) return;
      change(id, { sendStatus: "sending" });
      post(row, row.attachments?.flatMap(pictureOf));
    },

    restore(author) {
      isLeft = false;
      const { messages } = getState();
      const left = lastUnsent.get(slug)?.filter((row) => messages.every(({ id }) => id !== row.id)) ?? [];
      if (left.length) setState({ messages: [...left, ...messages] });
      expectConfirmations();
      void withKeptMessages(slug, author, getState().messages).then((bringInLine) => {
        if (!bringInLine || isLeft) return;
        setState(({ messages }) => ({ messages: settleWaiting(bringInLine(messages)) }));
        expectConfirmations();
        for (const { sendStatus, parentId, clientRequestId: key } of getState().messages)
          if (sendStatus === "failed" && parentId && key) giveBack(key);
      });
    },

    discard(id) {
      const key = getState().messages.find((message) => message.id === id)?.clientRequestId;
      if (key) discardSend(slug, key);
      timers.cancel(id);
      withoutRow(id);
    },

    acknowledge(ack) {
      settle(reconcileCommandAck(getState().messages, ack));
      const id = ackedMessageId(ack) ?? "";
      // Deleted elsewhere, before this client heard that it had arrived.
      if (getState().deletedIds.has(id)) setState((state) => withoutMessages(state, [id]));
      if (ack.applied === false) giveBack(String(ack.clientRequestId));
    },

    receive(frame) {
      const { next, tempId } = receiveMessage(getState().messages, frame);
      if (tempId) timers.cancel(tempId);
      setState({ messages: next });
    },

    waitOn: expectConfirmations,

    dropPictures({ clientRequestId, pictures }) {
      const row = getState().messages[findOptimisticByKey(getState().messages, clientRequestId)];
      if (!row) return false;
      const attachments = row.attachments?.filter((_, index) => !pictures.includes(index)) ?? [];
      if (attachments.length || row.content.trim()) change(row.id, { attachments });
      else withoutRow(row.id);
      return true;
    },

    refuse(code, clientRequestId) {
      const isKeyRefused = idempotencyErrorText(code) !== null;
      if (isKeyRefused) settle(markSendFailedByKey(getState().messages, clientRequestId));
      const note = errorNote(code);
      // It is tried again and again, and refused each time.
      if (getState().messages.at(-1)?.content !== note.content)
        setState(({ messages }) => ({ messages: [...messages, note] }));
      return isKeyRefused;
    },

    clear() {
      isLeft = true;
      timers.clear();
    },
  };
}
