import { bridge, perUser } from "@core";
import type { MessagePicture, UnsentMessage } from "@shared/bridge";
import {
  type ChannelMessage,
  type ChannelUser,
  isOptimisticId,
  type MessageAttachment,
  OPTIMISTIC_ID_PREFIX,
} from "../record";
import { isDiscarded } from "./discarded-sends";
import { errorNote } from "./error-note";

export type MessageAuthor = Pick<ChannelUser, "id" | "name">;

export const isUnsent = ({ id, sendStatus }: ChannelMessage): boolean =>
  isOptimisticId(id) && (sendStatus === "sending" || sendStatus === "failed");

/** What each channel showed when it was last left: there at once on the way back, before the host has answered. */
export const lastUnsent = perUser(new Map<string, ChannelMessage[]>());

/** A picture that the engine does not have yet is shown from what the user has chosen. */
export const attachmentOf = ({ content, ...file }: MessagePicture): MessageAttachment => ({ id: content, ...file });

/** The way back, for another attempt. What has an id of the engine's is there already. */
export const pictureOf = ({ id, width, height, file, ...picture }: MessageAttachment): MessagePicture[] =>
  id.startsWith("data:") ? [{ ...picture, content: id, width: width ?? 0, height: height ?? 0 }] : [];

const statusOf = ({ refused }: UnsentMessage) => (refused ? ("failed" as const) : ("sending" as const));

const rowOf = (author: MessageAuthor, unsent: UnsentMessage): ChannelMessage => ({
  id: OPTIMISTIC_ID_PREFIX + unsent.clientRequestId,
  authorId: author.id,
  authorType: "user",
  authorName: author.name,
  content: unsent.content,
  mentions: [],
  createdAt: unsent.createdAt,
  parentId: unsent.parentId,
  replyCount: 0,
  attachments: unsent.pictures.map(attachmentOf),
  clientRequestId: unsent.clientRequestId,
  sendStatus: statusOf(unsent),
  ...(unsent.alsoSendToChannel && { alsoSend: true }),
});

/**
 * Brings the rows in line with what the host keeps, which outlives every page. `shown` are those of the moment at which
 * it is asked: what it no longer has of them was taken by the engine while nobody listened here.
 */
export async function withKeptMessages(
  slug: string,
  author: MessageAuthor,
  shown: readonly ChannelMessage[],
): Promise<((messages: ChannelMessage[]) => ChannelMessage[]) | null> {
  const keyOf = ({ clientRequestId = "" }: ChannelMessage) => clientRequestId;
  const rows = new Map(shown.filter(isUnsent).map((row) => [keyOf(row), row]));
  const answer = await bridge()
    ?.getUnsentMessages?.(slug, [...rows.keys()])
    .catch(() => null);
  if (!answer) return null;
  const unsent = answer.filter(({ clientRequestId }) => !isDiscarded(clientRequestId));
  const kept = new Map(unsent.map((message) => [message.clientRequestId, message]));
  const wasSending = new Set(shown.filter(({ sendStatus }) => sendStatus === "sending").map(keyOf));
  return (messages) => {
    const known = new Set(messages.map(keyOf));
    const settled = messages.flatMap((row) => {
      if (!isUnsent(row)) return row;
      const message = kept.get(keyOf(row));
      if (message?.isChannelGone) return [];
      if (message) return { ...row, sendStatus: statusOf(message) };
      return row.sendStatus === "sending" && wasSending.has(keyOf(row)) ? [] : row;
    });
    const all = [
      ...settled,
      ...unsent
        .filter(({ clientRequestId, isChannelGone }) => !isChannelGone && !known.has(clientRequestId))
        .map((message) => {
          const row = rows.get(message.clientRequestId);
          return row ? { ...row, sendStatus: statusOf(message) } : rowOf(author, message);
        }),
    ];
    // A page that was here when the engine refused a message has its reason still.
    const isTold = (note: ChannelMessage) => messages.some(({ content }) => content === note.content);
    return all.flatMap((row) => {
      const { refusal } = (isUnsent(row) && kept.get(keyOf(row))) || {};
      const note = refusal && errorNote(refusal, row.createdAt);
      return note && !isTold(note) ? [row, note] : row;
    });
  };
}
