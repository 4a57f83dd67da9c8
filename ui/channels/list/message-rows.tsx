/*
 * Draws the stored messages of a list chunk by chunk, so that a change need not redraw the whole
 * list. MessageRows works out what depends on all messages, such as the read receipt and the roots
 * of replies, and hands a chunk those values only where one of its messages is concerned.
 * ChunkRows is memoized on these props and turns its messages into rows, comparing each with the
 * one above for grouping and day labels.
 */
import { useVisibleInterval } from "@core";
import { Fragment, memo, useMemo, useRef, useState } from "react";
import { isCrewlineConfigured } from "../../crewline";
import { type ChannelMessage, isBroadcastReply, type ReadMarker, rowKeyOf } from "../record";
import { FarContent } from "./far-content";
import { chunkMessages, type MessageChunk } from "./message-chunks";
import { dayLabel, isGrouped, type ReadReceipt, readReceipt, startsDay } from "./message-layout";
import { MessageListRow, type MessageRowContext } from "./message-list-row";
import { MissingMessages } from "./missing-messages";
import { useLateMessages } from "./use-late-messages";

const MINUTE_MS = 60_000;

interface SharedRowsProps {
  context: MessageRowContext;
  onMarkAsRead?: () => void;
  /** The messages that others are missing before, and what loads those around a message. */
  afterGaps?: ReadonlySet<string>;
  onLoadAround?: (messageId: string) => Promise<boolean>;
}

export interface MessageRowsProps extends SharedRowsProps {
  messages: ChannelMessage[];
  /** The message that the new ones begin with. */
  firstNewId?: string;
  readMarkers: ReadMarker[];
  highlightedId?: string;
  /** Must be drawn, so that it can be jumped to. */
  neededId?: string;
}

interface ChunkRowsProps extends SharedRowsProps {
  chunk: MessageChunk;
  /** These four only where they concern a message of the chunk. */
  firstNewId?: string;
  receipt?: ReadReceipt;
  highlightedId?: string;
  neededId?: string;
  /** Finds the root of a reply that was also posted here; only for chunks that have one. */
  findRoot?: (reply: ChannelMessage) => ChannelMessage | undefined;
  /** Messages can be made tasks of. */
  hasTasks: boolean;
  minute: number;
  /**
   * Holds the message objects themselves, not their ids, so a message is found only by identity.
   */
  late?: ReadonlySet<ChannelMessage>;
}

const ChunkRows = memo(function ChunkRows(props: ChunkRowsProps) {
  const { chunk, context, firstNewId, receipt, findRoot, hasTasks, minute, onLoadAround } = props;
  const draw = (message: ChannelMessage, index: number) => {
    // The first row of a chunk has no neighbour at index -1 and takes the message that stands
    // before the chunk.
    const above = chunk.messages[index - 1] ?? chunk.before;
    const isAfterGap = onLoadAround && props.afterGaps?.has(message.id);
    // Across a gap the message above is not the true predecessor, so grouping and the day label
    // are decided as if nothing stood above. Its id still goes to MissingMessages, as one side to
    // load from.
    const before = isAfterGap ? undefined : above;
    const isFirstNew = message.id === firstNewId;
    const readers = receipt?.messageId === message.id ? receipt.readers : undefined;
    // The render key carries the minute only for messages with replies: with tasks on,
    // "true|29000000" becomes "true|29000001" a minute later, while a message without replies
    // keeps "true|".
    const row = (
      <MessageListRow
        message={message}
        context={context}
        renderKey={`${hasTasks}|${message.lastReplyAt ? minute : ""}`}
        grouped={isGrouped(message, before, context.skin)}
        day={startsDay(message, before) ? dayLabel(message.createdAt) : undefined}
        isFirstNew={isFirstNew}
        onMarkAsRead={isFirstNew ? props.onMarkAsRead : undefined}
        root={findRoot?.(message)}
        readers={readers?.join(", ")}
        readerCount={readers?.length}
        highlighted={message.id === props.highlightedId}
        isLate={props.late?.has(message)}
      />
    );
    return (
      <Fragment key={rowKeyOf(message)}>
        {isAfterGap && <MissingMessages above={above?.id} below={message.id} onLoad={onLoadAround} />}
        {row}
      </Fragment>
    );
  };
  // The rows are passed as a function, so none is built until FarContent calls it.
  return <FarContent needed={props.neededId !== undefined}>{() => chunk.messages.map(draw)}</FarContent>;
});

/**
 * Whole minutes since the epoch: 125,000 ms gives 2. Within one minute the number stays equal, so
 * setting it again changes no state.
 */
const currentMinute = () => Math.floor(Date.now() / MINUTE_MS);

/** The stored part of a list. What agents write meanwhile is drawn beside it and does not touch it. */
export const MessageRows = memo(function MessageRows(props: MessageRowsProps) {
  const { messages, context, readMarkers, onMarkAsRead } = props;
  const { skin, currentUserId } = context;
  const [minute, setMinute] = useState(currentMinute);
  useVisibleInterval(() => setMinute(currentMinute()), MINUTE_MS);

  // The previous chunks go back into chunkMessages with the new messages. The memo of ChunkRows
  // compares by identity, so a chunk can be skipped only if it returns as the same object.
  const drawn = useRef<MessageChunk[]>([]);
  const chunks = useMemo(() => {
    drawn.current = chunkMessages(messages, drawn.current);
    return drawn.current;
  }, [messages]);
  const receipt = useMemo(
    () => readReceipt(messages, currentUserId, readMarkers),
    [messages, currentUserId, readMarkers],
  );
  // This function is new whenever the messages change, which is why only chunks with a broadcast
  // reply receive it; passed to all, it would redraw them each time. A root that is not among the
  // messages gives undefined.
  const findRoot = useMemo(() => {
    const byId = new Map(messages.map((message) => [message.id, message]));
    return (reply: ChannelMessage) => (isBroadcastReply(reply) ? byId.get(reply.parentId ?? "") : undefined);
  }, [messages]);

  const late = useLateMessages(messages);

  return chunks.map((chunk) => {
    // Keeps an id only for the chunk that contains it. When the highlight moves from one chunk to
    // another, this prop changes for those two alone.
    const ifHere = (id: string | undefined) => (chunk.messages.some((message) => message.id === id) ? id : undefined);
    return (
      <ChunkRows
        key={chunk.key}
        chunk={chunk}
        context={context}
        onMarkAsRead={onMarkAsRead}
        afterGaps={chunk.messages.some(({ id }) => props.afterGaps?.has(id)) ? props.afterGaps : undefined}
        onLoadAround={props.onLoadAround}
        firstNewId={ifHere(props.firstNewId)}
        receipt={ifHere(receipt?.messageId) && receipt ? receipt : undefined}
        highlightedId={ifHere(props.highlightedId)}
        neededId={ifHere(props.neededId)}
        findRoot={skin === "new" && chunk.messages.some(isBroadcastReply) ? findRoot : undefined}
        hasTasks={isCrewlineConfigured()}
        minute={minute}
        late={chunk.messages.some((message) => late.has(message)) ? late : undefined}
      />
    );
  });
});
