import { Button, mergeClassNames, thenWriteOn } from "@core";
import { memo } from "react";
import { MessageRow } from "../message-row";
import { BroadcastReplyLine } from "../reactions";
import { type ChannelMember, type ChannelMessage, isBroadcastReply, type Skin } from "../record";
import type { MessageRowHandlers } from "./row-handlers";

/** What all rows of a list have in common. */
export interface MessageRowContext {
  skin: Skin;
  currentUserId: string;
  canModerate: boolean;
  channelSlug: string;
  members?: ChannelMember[];
  onlineUserIds?: ReadonlySet<string>;
  knownChannelSlugs?: ReadonlySet<string>;
  handlers: MessageRowHandlers;
}

export interface MessageListRowProps {
  message: ChannelMessage;
  context: MessageRowContext;
  /** Another text draws the row again although its message is the same: tasks are to be had, a minute has passed. */
  renderKey: string;
  grouped: boolean;
  /** Stands above the first message of a day. */
  day?: string;
  /** The new messages begin here. */
  isFirstNew: boolean;
  onMarkAsRead?: () => void;
  /** The thread's root, for a reply that was also posted to the channel. */
  root?: ChannelMessage;
  /** Who has read it, under the user's latest message. */
  readers?: string;
  readerCount?: number;
  highlighted: boolean;
  /** What it says waits until it comes near. */
  isLate?: boolean;
}

/** A message with all that is drawn for it; found by its id when somebody jumps to it. */
export const MessageListRow = memo(function MessageListRow(props: MessageListRowProps) {
  const { message, context, grouped, day, isFirstNew, onMarkAsRead, root, readers, readerCount, highlighted } = props;
  const { handlers, ...common } = context;
  const { onOpenThread } = handlers;
  const isBroadcast = context.skin === "new" && isBroadcastReply(message);
  const openRoot = root && onOpenThread && (() => onOpenThread(root));
  return (
    <div data-message-id={message.id} className={mergeClassNames("message-place", highlighted && "found")}>
      {day && (
        <div className="rule">
          <span>{day}</span>
        </div>
      )}
      {isFirstNew && (
        <div className="rule new">
          <span>New messages</span>
          {onMarkAsRead && (
            <Button kind="quiet" small onClick={thenWriteOn(onMarkAsRead)}>
              Mark as read
            </Button>
          )}
        </div>
      )}
      {isBroadcast && <BroadcastReplyLine root={root} onOpenThread={onOpenThread} />}
      <MessageRow
        message={message}
        isOwn={message.authorId === context.currentUserId}
        isGrouped={grouped}
        {...common}
        {...handlers}
        isLate={props.isLate}
        onOpenThread={isBroadcast ? openRoot : onOpenThread}
      />
      {readers && (
        <div className="receipt meta" title={`Seen by: ${readers}`}>
          {`Read · ${readerCount}`}
        </div>
      )}
    </div>
  );
});
