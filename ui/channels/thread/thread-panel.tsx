/*
 * Shows one thread beside the channel or in its place: the root, its replies, the agents at work
 * in it and the composer. Replies come from `useThreadReplies`, get the user's bookmarks laid over
 * them and go on to the list, while what the channel knows of turns, streams and typing is
 * narrowed to this root. A jump to a reply that isn't loaded first pulls in earlier pages and is
 * handed to `useJump` only when that search is over. Following the end and jumping share one
 * scroller.
 */
import { buildMessageAnchor, Checkbox, type PaneLayout, SidePane, useCopied, useFollowEnd } from "@core";
import { memo, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { AgentTurnView } from "../../agents";
import { MessageComposer, type MessageComposerProps, type PendingImage } from "../composer";
import { threadDraftKey } from "../drafts";
import {
  type JumpRequest,
  type LiveMaps,
  LiveTurns,
  type MessageRowContext,
  StreamingAgents,
  TypingLine,
  useJump,
  useRowFocus,
  useStableCallback,
} from "../list";
import { type ChannelMessage, isStoredId, rowKeyOf } from "../record";
import { ClassicThreadHeader } from "./classic-thread-header";
import { ThreadHeader } from "./thread-header";
import type { MessageNews } from "./thread-replies";
import { ThreadRepliesList } from "./thread-replies-list";
import { ThreadRoot } from "./thread-root";
import { useReplyBookmarks } from "./use-reply-bookmarks";
import { useThreadFollow } from "./use-thread-follow";
import { useThreadReplies } from "./use-thread-replies";
import "./thread.css";

const TOOL_RESULT_LENGTH = 80;

/**
 * The composer's props are spread, so `memo` compares them one by one and a new `composer` object
 * alone doesn't render it again. `send` goes through `useStableCallback` for the same reason.
 */
const Composer = memo(MessageComposer);

export interface ThreadPanelProps extends LiveMaps, MessageNews {
  context: MessageRowContext;
  /** The thread's root. */
  parentMessage: ChannelMessage;
  /** What the channel is called beside the title; nothing for a direct message. */
  place?: string;
  /** Brings one of the replies into sight. */
  jumpRequest?: JumpRequest | null;
  /** All live messages of the channel. */
  allMessages: ChannelMessage[];
  /** Rises when the replies that were loaded may be out of date. */
  version: number;
  /** Told of replies that were deleted while frames were missed. */
  onDeleted: (ids: readonly string[]) => void;
  /**
   * Turns of the whole channel; those of other threads are filtered out here.
   */
  workingTurns: readonly AgentTurnView[];
  onStopAgent?: (agentSlug: string, parentId: string | null) => void;
  /**
   * The three that are left out are set by the panel itself, since they depend on the thread.
   */
  composer: Omit<MessageComposerProps, "onSend" | "draftKey" | "skin">;
  /** Stands where a member would write. */
  joinPrompt?: ReactNode;
  /** Resolves to the images that could not be uploaded. */
  onSendReply: (
    text: string,
    images?: PendingImage[],
    options?: { alsoSendToChannel: true },
  ) => Promise<PendingImage[]>;
  /** The engine can post a reply to the channel as well. */
  alsoSendSupported: boolean;
  /**
   * "split" unless given; only then does opening the thread put the cursor in the composer.
   */
  mode?: PaneLayout;
  onClose: () => void;
}

/** One thread with its replies. Another root is another thread: nothing of the one before stays. */
export function ThreadPanel(props: ThreadPanelProps) {
  // The key makes React mount anew for another root id, so the ticked box, the bookmarks pressed
  // and the jump already found all start over.
  return <OpenThread key={props.parentMessage.id} {...props} />;
}

function OpenThread(props: ThreadPanelProps) {
  const { parentMessage: root, mode = "split", onClose, alsoSendSupported, streamingAgents, activeToolCalls } = props;
  const { skin, channelSlug: slug, handlers } = props.context;
  const isNew = skin === "new";
  // A root without a stored id can be neither linked to nor followed yet.
  const isSent = isStoredId(root.id);

  const { replies, missingBefore, loadEarlier, loading, error, reload } = useThreadReplies({
    slug,
    rootId: root.id,
    live: props.allMessages,
    version: props.version,
    onDeleted: props.onDeleted,
    reactionsByMessage: props.reactionsByMessage,
    editsByMessage: props.editsByMessage,
    deletedIds: props.deletedIds,
  });
  // While earlier replies are missing, the loaded ones are too few to count: with 100 loaded of
  // 260 the root's 260 is shown. Once nothing is missing the list itself counts, even if the
  // root's number says otherwise.
  const replyCount = missingBefore ? Math.max(root.replyCount, replies.length) : replies.length;
  const bookmarks = useReplyBookmarks(slug, replies);
  // Taken out because `bookmarks` is a new object on each render and would defeat the memo below.
  const { onBookmark, onUnbookmark } = bookmarks;
  // Kept the same between renders so that the memoised list and its rows can skip theirs.
  const context = useMemo(() => {
    const { onReact, onUnreact, onEdit, onDelete, onPin, onUnpin, onRetrySend, onOpenArtifact, onBlockAction } =
      handlers;
    // Only the handlers named here reach a reply. `onBlockAction` stays undefined when the channel
    // gave none, and `_threadId` is written after the form's values, so a field of that name can't
    // replace it.
    const actions: MessageRowContext["handlers"] = {
      onReact,
      onUnreact,
      onEdit,
      onDelete,
      onPin,
      onUnpin,
      onRetrySend,
      onOpenArtifact,
      onBlockAction: onBlockAction && ((action, values) => onBlockAction(action, { ...values, _threadId: root.id })),
    };
    // In the classic skin replies get no bookmark handlers.
    return { ...props.context, handlers: isNew ? { ...actions, onBookmark, onUnbookmark } : actions };
  }, [props.context, handlers, isNew, root.id, onBookmark, onUnbookmark]);

  // A reply counts once it has a stored id. The count then rises, say from 0 to 1, which makes
  // `useThreadFollow` ask the engine again; counting it while still waiting would ask too early.
  const isOwnReply = ({ id, parentId, authorId }: ChannelMessage) =>
    parentId === root.id && authorId === props.context.currentUserId && isStoredId(id);
  // When not enabled it asks nothing, and `following` stays null.
  const follow = useThreadFollow(slug, root.id, isNew && isSent, props.allMessages.filter(isOwnReply).length);
  const { copied, copy } = useCopied<"link">();
  const [alsoSend, setAlsoSend] = useState(false);

  const turns = props.workingTurns.filter((turn) => turn.parentId === root.id);
  const streams = [...streamingAgents.values()].filter((streaming) => streaming.parentId === root.id).length;
  const typing = [...props.typingUsers.values()].filter((user) => user.parentId === root.id);

  // Whoever opens a thread beside the channel means to write in it; in the channel's place the way back comes first.
  const writing = useRef<HTMLDivElement>(null);
  // True after the first effect, so a later change of `mode` to "split" doesn't pull the focus
  // into the composer. With a join prompt there is no textarea, and nothing is focused.
  const isOpened = useRef(false);
  useEffect(() => {
    if (mode === "split" && !isOpened.current)
      writing.current?.querySelector("textarea")?.focus({ preventScroll: true });
    isOpened.current = true;
  }, [mode]);

  const end = useFollowEnd(replies.length, streams, () => undefined);
  useRowFocus(end.content);
  const { scrollToEnd } = end;
  // The effect below goes by the key of the last reply and not by the number of replies: earlier
  // ones put in above change the number but must not throw the reader to the end.
  const last = replies.at(-1);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these moves the end
  useLayoutEffect(scrollToEnd, [last && rowKeyOf(last), streams, loading]);
  const { jumpRequest } = props;
  // Holds the nonce and not the id, so that a second request for the same reply counts as a new
  // one.
  const [foundJump, setFoundJump] = useState<number>();
  // The root is never sought, as it always stands above the replies. The state set just below
  // during rendering can't loop: once the nonce is stored, this is false. It also keeps a reply
  // that is deleted after it was found from starting a search through all earlier pages.
  const isSought = jumpRequest && jumpRequest.nonce !== foundJump && jumpRequest.id !== root.id;
  // From then on it may be deleted.
  if (isSought && replies.some(({ id }) => id === jumpRequest.id)) setFoundJump(jumpRequest.nonce);
  // Becomes undefined when the reply is found, but also when the start of the thread is reached
  // without it, which ends the search.
  const soughtBefore = isSought ? missingBefore : undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each page, until the reply is there
  useEffect(() => {
    // Runs again only when `soughtBefore` changes. After a failed load it stays the same, so
    // nothing is retried until the reader loads the earlier replies by hand.
    if (!soughtBefore) return;
    const leave = new AbortController();
    // What can't be loaded now is offered above the replies.
    loadEarlier(jumpRequest?.id, leave.signal).catch(() => undefined);
    // Closing the thread ends the search here; a page still under way is called off.
    return () => leave.abort();
  }, [soughtBefore]);
  // The request is held back while its row may still be missing. After a search that found nothing
  // it is passed on all the same.
  const highlightedId = useJump({
    scroller: end.scroller,
    request: loading || soughtBefore ? null : jumpRequest,
    onJump: end.release,
  });

  // The tick holds for one reply: the options are worked out first, then the box is cleared.
  const send = useStableCallback((text: string, images?: PendingImage[]) => {
    const options = alsoSendSupported && alsoSend ? { alsoSendToChannel: true as const } : undefined;
    setAlsoSend(false);
    return props.onSendReply(text, images, options);
  });
  const onCopyLink = () => copy("link", buildMessageAnchor(slug, root.id));
  const head = isNew ? (
    <ThreadHeader
      place={props.place}
      follow={follow}
      canCopyLink={isSent}
      linkCopied={copied !== null}
      onCopyLink={onCopyLink}
    />
  ) : (
    <ClassicThreadHeader
      replyCount={replyCount}
      canCopyLink={isSent}
      linkCopied={copied !== null}
      onCopyLink={onCopyLink}
    />
  );
  // One line serves both errors; when both stand, the one about following is shown.
  const status = follow.error ?? bookmarks.error;

  // The root gets the handlers of `context` too, so a form in it also sends `_threadId`. The
  // typing line gives way as soon as a turn or a stream of this thread is shown.
  return (
    <SidePane mode={mode} label="Thread" backLabel="Back to channel" head={head} onClose={onClose}>
      <div ref={end.scroller} className="scroll" onScroll={end.onScroll} onScrollEnd={end.onScrollEnd}>
        <div ref={end.content}>
          <ThreadRoot root={root} skin={skin} handlers={context.handlers} />
          <ThreadRepliesList
            root={root}
            replies={bookmarks.replies}
            replyCount={replyCount}
            missingBefore={missingBefore}
            onLoadEarlier={loadEarlier}
            loading={loading}
            error={error}
            onRetry={reload}
            context={context}
            highlightedId={highlightedId}
          />
          <StreamingAgents
            parentId={root.id}
            streamingAgents={streamingAgents}
            activeToolCalls={activeToolCalls}
            turns={turns}
            skin={skin}
            resultLength={TOOL_RESULT_LENGTH}
            ellipsis={isNew ? "…" : "..."}
            tag={isNew ? undefined : "BOT"}
            onOpenArtifact={handlers.onOpenArtifact}
          />
          <LiveTurns slug={slug} turns={turns} skin={skin} onStopAgent={props.onStopAgent} />
          {turns.length === 0 && streams === 0 && <TypingLine users={typing} does=" is working…" />}
        </div>
      </div>
      <div ref={writing} className="thread-composer">
        {props.joinPrompt ?? (
          <Composer {...props.composer} skin={skin} draftKey={threadDraftKey(slug, root.id)} onSend={send} />
        )}
        {isNew && alsoSendSupported && !props.joinPrompt && (
          <Checkbox className="also" checked={alsoSend} onChange={setAlsoSend}>
            <span className="cut">
              {props.place ? `Also send to #${props.place}` : "Also send to the conversation"}
            </span>
          </Checkbox>
        )}
        {status && (
          <div className="thread-status meta tone-danger" role="status">
            {status}
          </div>
        )}
      </div>
    </SidePane>
  );
}
