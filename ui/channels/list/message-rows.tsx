import { currentNameDisplay, isTwelveHourClock, useVisibleInterval } from "@core";
import { memo, useMemo, useState } from "react";
import { type ChannelMessage, isBroadcastReply, type ReadMarker } from "../record";
import { dayLabel, isGrouped, readReceipt, startsDay } from "./message-layout";
import { MessageListRow, type MessageRowContext } from "./message-list-row";

const MINUTE_MS = 60_000;

export interface MessageRowsProps {
  messages: ChannelMessage[];
  context: MessageRowContext;
  /** Where the new messages begin, or -1. */
  unreadIndex: number;
  onMarkAsRead?: () => void;
  readMarkers: ReadMarker[];
  highlightedId?: string;
}

const currentMinute = () => Math.floor(Date.now() / MINUTE_MS);

/** The stored part of a list. What agents write meanwhile is drawn beside it and does not touch it. */
export const MessageRows = memo(function MessageRows(props: MessageRowsProps) {
  const { messages, context, unreadIndex, onMarkAsRead, readMarkers, highlightedId } = props;
  const { skin, currentUserId } = context;
  const [minute, setMinute] = useState(currentMinute);
  useVisibleInterval(() => setMinute(currentMinute()), MINUTE_MS);

  const byId = useMemo(() => new Map(messages.map((message) => [message.id, message])), [messages]);
  const receipt = useMemo(
    () => readReceipt(messages, currentUserId, readMarkers),
    [messages, currentUserId, readMarkers],
  );
  const display = skin === "new" ? `${isTwelveHourClock() ? 12 : 24}${currentNameDisplay()}` : "";

  return messages.map((message, index) => {
    const before = messages[index - 1];
    const isReceipt = receipt?.messageId === message.id;
    return (
      <MessageListRow
        key={message.id}
        message={message}
        context={context}
        renderKey={`${display}|${message.lastReplyAt ? minute : ""}`}
        grouped={isGrouped(message, before, skin)}
        day={startsDay(message, before) ? dayLabel(message.createdAt) : undefined}
        isFirstNew={index === unreadIndex}
        onMarkAsRead={index === unreadIndex ? onMarkAsRead : undefined}
        root={skin === "new" && isBroadcastReply(message) ? byId.get(message.parentId ?? "") : undefined}
        readers={isReceipt ? receipt.readers.join(", ") : undefined}
        readerCount={isReceipt ? receipt.readers.length : undefined}
        highlighted={message.id === highlightedId}
      />
    );
  });
});
