/*
 * Lays out a thread's replies under a line with their number, with a divider wherever a new day
 * starts. Loading, failure and emptiness are shown above the replies, which stay in view while a
 * reload runs or has failed.
 */
import { Bones, EmptyState, FailedState, mergeClassNames, useNow } from "@core";
import { memo } from "react";
import { dayLabel, type MessageRowContext, MissingMessages, startsDay, useLateMessages } from "../list";
import { MessageRow } from "../message-row";
import { type ChannelMessage, rowKeyOf } from "../record";
import { replyCountText } from "./thread-replies";

const Reply = memo(MessageRow);

export interface ThreadRepliesListProps {
  root: ChannelMessage;
  /**
   * Oldest first: the dividers come from comparing each reply with the one before it.
   */
  replies: ChannelMessage[];
  replyCount: number;
  /** The reply that earlier ones are missing before, and what loads them. */
  missingBefore?: string;
  onLoadEarlier: () => Promise<boolean>;
  loading: boolean;
  error: string | null;
  onRetry: () => void;
  context: MessageRowContext;
  highlightedId?: string;
}

/** A thread's replies with the days between them. */
export const ThreadRepliesList = memo(function ThreadRepliesList(props: ThreadRepliesListProps) {
  const { root, replies, loading, error, onRetry, context } = props;
  // `members` is held back, so a change in the member list doesn't render each row again.
  const { handlers, members: _members, ...common } = context;
  // "Today" is another day after midnight.
  const now = useNow(60_000);
  const late = useLateMessages(replies);
  // The first reply is compared with the root, so it gets no divider when both fall on the same
  // day. "No replies yet" waits until loading has ended without an error. The arrow around
  // `onLoadEarlier` keeps any argument away from it, since the panel's loader takes the id of a
  // sought reply first.
  return (
    <>
      <div className="rule">
        <span>{replyCountText(props.replyCount)}</span>
      </div>
      {loading && <Bones shape="messages" label="Loading…" />}
      {error && (
        <FailedState onRetry={onRetry} retrying={loading}>
          {error}
        </FailedState>
      )}
      {!loading && !error && replies.length === 0 && <EmptyState>No replies yet</EmptyState>}
      {replies.map((reply, index) => (
        <div
          key={rowKeyOf(reply)}
          data-message-id={reply.id}
          className={mergeClassNames("message-place", reply.id === props.highlightedId && "found")}
        >
          {reply.id === props.missingBefore && (
            <MissingMessages above={undefined} below={reply.id} onLoad={() => props.onLoadEarlier()} />
          )}
          {startsDay(reply, replies[index - 1] ?? root) && (
            <div className="rule">
              <span>{dayLabel(reply.createdAt, now)}</span>
            </div>
          )}
          <Reply
            message={reply}
            isOwn={reply.authorId === context.currentUserId}
            isGrouped={false}
            {...common}
            {...handlers}
            isLate={late.has(reply)}
          />
        </div>
      ))}
    </>
  );
});
