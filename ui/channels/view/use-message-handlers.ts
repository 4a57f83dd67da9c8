/*
 * Builds the set of actions that each message row gets, from the realtime connection, the pin
 * actions and the options of the screen. Membership and skin decide whether an action runs, is
 * refused in words or isn't offered. Stable callbacks wrap what changes between renders, so the
 * memoized set can stay the same and still reach the newest options.
 */
import { useMemo } from "react";
import { type MessageRowHandlers, useStableCallback } from "../list";
import { loadUserAgentsCached } from "../members/user-agents";
import { usePinActions } from "../pins";
import { BOOKMARK_FAILED_TEXT, type ChannelRealtime, setMessageBookmarked } from "../realtime";
import type { ChannelMember, ChannelMessage } from "../record";
import { runBlockAction, sentOrTold } from "./block-actions";
import type { ShowViewToast } from "./use-view-toast";

export interface MessageHandlerOptions {
  slug: string;
  isMember: boolean;
  realtime: ChannelRealtime;
  agentMembers: ChannelMember[];
  findMessage: (id: string) => ChannelMessage | undefined;
  openThread: (root: ChannelMessage) => void;
  openArtifact: NonNullable<MessageRowHandlers["onOpenArtifact"]>;
  markUnread: (messageId: string) => Promise<boolean>;
  /**
   * Without it the rows get no such action at all.
   */
  onAskAgent?: (message: ChannelMessage) => void;
  isNew: boolean;
  showToast: ShowViewToast;
}

/**
 * Gives the slug for an agent's id from the cached list of the user's agents, or undefined if the
 * list doesn't hold it.
 */
const findGuest = async (agentId: string) => (await loadUserAgentsCached()).get(agentId)?.slug;

/** What the rows of a channel can do, as one set that stays the same while the channel is open. */
export function useMessageHandlers(options: MessageHandlerOptions) {
  const { slug, isMember, isNew, realtime, showToast } = options;
  const { react, unreact, retrySend, setMessages, editMessage, deleteMessage } = realtime;
  const { handlePin, handleUnpin, pinsVersion } = usePinActions(slug, setMessages, showToast);

  const bookmark = useStableCallback(async (messageId: string, isBookmarked: boolean) => {
    // The list changes only after the bookmark was stored, so a failure leaves nothing to undo.
    if (!(await setMessageBookmarked(slug, messageId, isBookmarked))) return showToast(BOOKMARK_FAILED_TEXT);
    setMessages((messages) =>
      messages.map((message) => (message.id === messageId ? { ...message, isBookmarked } : message)),
    );
  });
  // This is a new function on each render. onEdit and onDelete use it inside stable callbacks, so
  // the memo below needn't depend on it.
  const orTell = (sending: Promise<boolean>) => sentOrTold(sending, showToast);
  const onEdit = useStableCallback((messageId: string, text: string) => orTell(editMessage(messageId, text)));
  const onDelete = useStableCallback((messageId: string) => orTell(deleteMessage(messageId)));
  const onMarkUnread = useStableCallback(async (messageId: string) => {
    if (!(await options.markUnread(messageId))) showToast("Could not mark unread - try again");
  });
  // The host has no connection for a channel that is only read.
  const tellToJoin = useStableCallback(() => {
    // Takes the place of react and unreact for a reader, so that a click gets an answer and
    // nothing is sent.
    showToast("Join the channel first.");
    return false;
  });
  // The realtime fields are spread last and win over options of the same name.
  const onBlockAction = useStableCallback((action: string, payload: Record<string, unknown>) =>
    runBlockAction({ ...options, ...realtime, findGuest }, action, payload),
  );
  const onOpenThread = useStableCallback((root: ChannelMessage) => {
    // The thread is opened before the focus is set. If its box isn't in the document yet, the
    // query finds nothing and the focus stays where it was.
    options.openThread(root);
    // One that is open already doesn't take the keyboard by itself.
    document.querySelector<HTMLElement>(".thread-panel .composer textarea")?.focus({ preventScroll: true });
  });
  const onOpenArtifact = useStableCallback(options.openArtifact);
  const askAgent = useStableCallback((message: ChannelMessage) => options.onAskAgent?.(message));
  // The memo depends on this boolean and not on the function, so a parent that passes a new
  // onAskAgent with each render doesn't change the set.
  const canAsk = isNew && options.onAskAgent !== undefined;

  // Undefined means that an action isn't offered, which differs from a refusal. In the new skin a
  // reader gets an onReact that asks them to join, but no onMarkUnread.
  const handlers = useMemo(
    (): MessageRowHandlers => ({
      onReact: isMember ? react : tellToJoin,
      onUnreact: isMember ? unreact : tellToJoin,
      onRetrySend: retrySend,
      onPin: handlePin,
      onUnpin: handleUnpin,
      // The promise is dropped here, while onUnbookmark returns its own for the caller to wait on.
      onBookmark: (messageId) => void bookmark(messageId, true),
      // Who removes a bookmark from a list waits until it is gone.
      onUnbookmark: (messageId) => bookmark(messageId, false),
      onOpenThread,
      onOpenArtifact,
      onBlockAction: isMember ? onBlockAction : undefined,
      onEdit,
      onDelete,
      onMarkUnread: isNew && isMember ? onMarkUnread : undefined,
      onAskAgent: canAsk ? askAgent : undefined,
    }),
    [
      react,
      unreact,
      tellToJoin,
      retrySend,
      handlePin,
      handleUnpin,
      bookmark,
      onOpenThread,
      onOpenArtifact,
      onBlockAction,
      onEdit,
      onDelete,
      onMarkUnread,
      isNew,
      isMember,
      canAsk,
      askAgent,
    ],
  );
  // The sum changes when either count rises: 2 and 3 give 5, and one more pin event gives 6. Only
  // the change matters, not the number.
  return { handlers, pinsVersion: pinsVersion + realtime.pinsVersion, orTell };
}
