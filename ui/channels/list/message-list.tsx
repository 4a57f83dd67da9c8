import { Bones, Button, EmptyState, FailedState, thenWriteOn, useFollowEnd, writeOn } from "@core";
import { ArrowDown, MessageSquare } from "lucide-react";
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { NewMessagesPill } from "../reactions";
import { type ChannelMessage, type HistoryGaps, isOptimisticId, messagesAfterGaps, type ReadMarker } from "../record";
import { LiveTail, type LiveTailProps } from "./live-tail";
import { unreadBoundaryIndex } from "./message-layout";
import { MessageRows } from "./message-rows";
import { type JumpRequest, useJump } from "./use-jump";
import { useMessageAnnouncements } from "./use-message-announcements";
import { useRowFocus } from "./use-row-focus";
import "./list.css";

export interface MessageListProps extends LiveTailProps {
  /** Those that stand in the channel itself, in order. */
  messages: ChannelMessage[];
  /** False until the first load of the history has ended. */
  historyLoaded: boolean;
  /** It could not be loaded yet: what shows is only what came since. */
  historyFailed: boolean;
  onReloadHistory: () => void;
  /** Where messages are missing, and what loads those around one. */
  gaps?: HistoryGaps;
  onLoadAround?: (messageId: string) => Promise<boolean>;
  isDm: boolean;
  readMarkers: ReadMarker[];
  jumpRequest?: JumpRequest | null;
  onJumpUnresolved?: (messageId: string) => void;
  /** When the user last read the channel. */
  unreadSince?: string | null;
  /** The message that the user marked the channel unread from, and what ends that mark. */
  unreadFromId?: string | null;
  onMarkAsRead?: () => void;
  onMarkRead?: () => void;
  /** Messages of others have come into view. */
  onSeen?: () => void;
}

function EmptyChannel({ isDm }: { isDm: boolean }) {
  return isDm ? (
    <EmptyState icon={MessageSquare} title="No messages yet">
      Send a message to start the conversation
    </EmptyState>
  ) : (
    <EmptyState icon={MessageSquare} title="No messages in this channel yet">
      Send the first message or @mention an agent
    </EmptyState>
  );
}

/** The messages of a channel, and below them what goes on in it. */
export function MessageList(props: MessageListProps) {
  const { historyLoaded } = props;
  if (!historyLoaded) {
    return (
      <div className="message-list">
        <Bones shape="messages" count={6} label="Loading messages..." />
      </div>
    );
  }
  return <LoadedMessageList {...props} />;
}

function LoadedMessageList(props: MessageListProps) {
  const { messages, context, unreadFromId, unreadSince, onMarkAsRead, onSeen } = props;
  const { skin, currentUserId, channelSlug } = context;

  const afterGaps = useMemo(() => messagesAfterGaps(messages, props.gaps ?? []), [messages, props.gaps]);
  // What is loaded above them later is no news.
  const [opensAt, setOpensAt] = useState(messages[0]?.createdAt);
  if (opensAt === undefined && messages[0]) setOpensAt(messages[0].createdAt);
  const recent = messages.filter(({ createdAt }) => createdAt >= (opensAt ?? ""));
  const byOthers = recent.filter((message) => message.authorId !== currentUserId).length;
  const seenByOthers = useRef(0);
  const follow = useFollowEnd(recent.length, props.streamingAgents.size, () => {
    if (byOthers > seenByOthers.current) onSeen?.();
    seenByOthers.current = byOthers;
  });
  // Nor is what was missed at the end of the list, and is loaded when the reader goes up to it.
  const missedUntil = props.gaps?.toSorted().at(-1) ?? "";
  const hasMissed = opensAt !== undefined && missedUntil > opensAt;
  if (hasMissed && !follow.away) setOpensAt(missedUntil);
  // Replies add no row, and yet they would leave the channel unread for whoever is looking at it.
  const { unseen } = follow;
  const replies = recent.reduce((sum, { replyCount }) => sum + replyCount, 0);
  const seenReplies = useRef(replies);
  useEffect(() => {
    if (unseen) return;
    if (replies > seenReplies.current) onSeen?.();
    seenReplies.current = replies;
  }, [replies, unseen, onSeen]);

  // Whoever writes wants to see it stand there, however far up they were reading.
  const { scrollToEnd } = follow;
  const lastSent = messages.findLast(({ id }) => isOptimisticId(id))?.id;
  useLayoutEffect(() => {
    if (lastSent) scrollToEnd();
  }, [lastSent, scrollToEnd]);

  const visit = `${channelSlug} ${unreadSince}`;
  const [dismissedVisit, setDismissedVisit] = useState("");
  const unread = { unreadFromId, unreadSince, dismissed: dismissedVisit === visit };
  const isMarkLoaded = messages.some((message) => message.id === unreadFromId);

  const highlightedId = useJump({
    scroller: follow.scroller,
    request: props.jumpRequest,
    onJump: follow.release,
    onUnresolved: props.onJumpUnresolved,
  });
  useRowFocus(follow.content);
  useMessageAnnouncements(skin === "new", channelSlug, messages, currentUserId, !props.historyFailed);

  /** The buttons below go with their press. Whoever pressed a key then stands on the newest message. */
  const leaveButton = () => {
    const { activeElement } = document;
    if (!activeElement?.matches(":focus-visible")) {
      writeOn(activeElement);
      return;
    }
    const rows = follow.content.current?.querySelectorAll<HTMLElement>(".msg");
    rows?.[rows.length - 1]?.focus({ preventScroll: true });
  };
  const jumpToLatest = () => {
    leaveButton();
    follow.scrollToEnd();
    onMarkAsRead?.();
  };
  const dismissNew = () => {
    leaveButton();
    follow.dismiss();
    setDismissedVisit(visit);
    props.onMarkRead?.();
  };

  return (
    <div className="message-list">
      <div
        ref={follow.scroller}
        className="scroll"
        data-message-list
        onScroll={follow.onScroll}
        onScrollEnd={follow.onScrollEnd}
      >
        <div ref={follow.content} role="feed" aria-label="Messages">
          {skin === "new" && unreadFromId && !isMarkLoaded && onMarkAsRead && (
            <div className="rule new" data-testid="marked-unread-fallback">
              <span>Marked unread from an older message</span>
              <Button kind="quiet" small onClick={thenWriteOn(onMarkAsRead)}>
                Mark as read
              </Button>
            </div>
          )}
          {props.historyFailed && (
            <FailedState onRetry={props.onReloadHistory}>Could not load earlier messages.</FailedState>
          )}
          {messages.length === 0 && !props.historyFailed && <EmptyChannel isDm={props.isDm} />}
          <MessageRows
            messages={messages}
            context={context}
            firstNewId={messages[unreadBoundaryIndex(messages, currentUserId, unread)]?.id}
            onMarkAsRead={isMarkLoaded ? onMarkAsRead : undefined}
            readMarkers={props.readMarkers}
            afterGaps={afterGaps}
            onLoadAround={props.onLoadAround}
            highlightedId={highlightedId}
            neededId={props.jumpRequest?.id}
          />
          <LiveTail {...props} lastMessageId={messages.at(-1)?.id} />
        </div>
      </div>
      {follow.away &&
        (skin === "new" ? (
          <NewMessagesPill count={follow.unseen} isMore={hasMissed} onJump={jumpToLatest} onDismiss={dismissNew} />
        ) : (
          <Button className="latest" icon={ArrowDown} onClick={jumpToLatest}>
            {follow.unseen > 0 ? `${follow.unseen}${hasMissed ? "+" : ""} new messages` : "Scroll to bottom"}
          </Button>
        ))}
    </div>
  );
}
