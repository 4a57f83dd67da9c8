/*
 * Draws one message of a channel as a row. MessageRow parses the blocks out of the metadata and
 * sends a system message without them to a plain line; other messages go to AuthoredRow. That
 * calls useMessageRow once and shares the resulting state with the body, the tools and the
 * dialogs, so a toolbar button, a key on the row and a picture in the body work on the same popup
 * and dialog. useRowPresence tells whether the tools are mounted, and a busy row keeps them after
 * the pointer and the focus have gone.
 */
import { Button, Icon, useMessageLabels } from "@core";
import { CircleAlert } from "lucide-react";
import { type PointerEvent, useId, useMemo } from "react";
import { showTask } from "../../crewline";
import { type MessageBlock, parseBlockKit } from "../blocks";
import { ClassicReactions, ClassicThreadSummary, ReactionBar, ThreadSummary } from "../reactions";
import type { ChannelMember } from "../record";
import { RunPlanCard } from "../run-plan";
import { isHumanAuthorType, LinkUnfurlCard, unfurlUrlsOf } from "../unfurl";
import { AuthorAvatar } from "./author-avatar";
import { AuthorLink } from "./author-link";
import { MessageAttachments } from "./message-attachments";
import { MessageContent, MessageEditor } from "./message-content";
import { MessageHead, timeLabel } from "./message-head";
import { hasMarks, MessageMarks, SendingMark } from "./message-marks";
import type { MessageRowProps } from "./message-row-props";
import { RowDialogs } from "./row-dialogs";
import { RowTools } from "./row-tools";
import { SystemLine } from "./system-line";
import { type MessageRowState, useMessageRow } from "./use-message-row";
import { useRowPresence } from "./use-row-presence";
import "./message-row.css";

/** One message of a channel: who says what, and what can be done with it. */
export function MessageRow(props: MessageRowProps) {
  const { message, skin = "classic" } = props;
  const { metadata } = message;
  // Kept for as long as the metadata object is the same, because RowBody compares the blocks by
  // identity when it remembers its URLs.
  const blocks = useMemo(() => parseBlockKit(metadata?.["blocks"]), [metadata]);
  // This choice comes before the hooks of AuthoredRow, so a system line carries no draft, popup or
  // presence. A system message that does have blocks is drawn as an authored row.
  if (message.authorType === "system" && !blocks) return <SystemLine message={message} skin={skin} />;
  return <AuthoredRow props={{ ...props, skin }} blocks={blocks} />;
}

interface AuthoredRowProps {
  /**
   * The skin is required from here on: MessageRow puts it in after the spread, where an undefined
   * one in the props cannot overwrite the default.
   */
  props: MessageRowProps & Required<Pick<MessageRowProps, "skin">>;
  /**
   * Null means that the text content is shown instead. The test is for null, so an empty array
   * would still count as having blocks.
   */
  blocks: MessageBlock[] | null;
}

function AuthoredRow({ props, blocks }: AuthoredRowProps) {
  const { message, skin, isGrouped, members } = props;
  const { sendStatus, createdAt } = message;
  const hasBlocks = blocks !== null;
  // With blocks the message cannot be edited, which is why the hook has to know of them.
  const state = useMessageRow(props, hasBlocks);
  const { setDialog, dialog } = state;
  const presence = useRowPresence();
  const bodyId = useId();
  useMessageLabels();

  // Goes straight to setDialog, so unlike the dialogs opened by an action it neither closes a
  // popup first nor calls off a task that is being prepared.
  const openCard = (member: ChannelMember, anchor: DOMRect) => setDialog({ kind: "profile", member, anchor });
  const profile = { message, skin, members, onOpenCard: openCard };

  // In the article this stands after the spread handlers and replaces the one of the same name, so
  // it has to call that one itself; otherwise the row would stay in hand after the pointer left.
  // While a task is being prepared the classic popup stays, since closeAll would also cancel the
  // preparation.
  const onPointerLeave = (event: PointerEvent) => {
    presence.handlers.onPointerLeave(event);
    // The new look's menu and picker float apart from the row: a way past its edge must not close them.
    if (skin === "classic" && state.popup && !state.isPreparingTask) state.closeAll();
  };
  // A grouped row has neither picture nor head, so the time or the sending mark takes their place.
  // The key handler ignores events from elements inside the row, so typing in the editor does not
  // set off the message's shortcuts.
  return (
    <article
      ref={state.row}
      className={isGrouped ? "msg grouped" : "msg"}
      data-send={sendStatus}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys of the message's menu work on the row
      tabIndex={0}
      aria-label={`Message from ${message.authorName}`}
      aria-describedby={bodyId}
      {...presence.handlers}
      onPointerLeave={onPointerLeave}
      onKeyDown={state.onKeyDown}
    >
      {!isGrouped && (
        <AuthorLink {...profile} isPicture>
          <AuthorAvatar message={message} skin={skin} />
        </AuthorLink>
      )}
      {isGrouped && sendStatus === "sending" && (
        <span className="msg-waits">
          <SendingMark />
        </span>
      )}
      {isGrouped && sendStatus !== "sending" && (
        <time className="msg-time" dateTime={createdAt}>
          {timeLabel(createdAt, skin)}
        </time>
      )}
      <div id={bodyId} className="msg-body">
        {!isGrouped && <MessageHead {...profile} hasBlocks={hasBlocks} />}
        <RowBody props={props} blocks={blocks} state={state} />
      </div>
      {(presence.isActive || state.isBusy) && <RowTools props={props} state={state} hasBlocks={hasBlocks} />}
      {dialog && <RowDialogs dialog={dialog} props={props} onClose={state.closeDialog} />}
    </article>
  );
}

/**
 * The editor takes the place of the content while a draft is open. Blocks win over a draft, even
 * one that was kept from earlier.
 */
function RowBody({ props, blocks, state }: AuthoredRowProps & { state: MessageRowState }) {
  const { message, skin, isGrouped, currentUserId, members, onRetrySend } = props;
  const { id, authorId, authorName, authorType, content, attachments = [] } = message;
  const { edit, actions, isSent, setDialog, reactions, toggleReaction, canCreateTask } = state;
  // Cards are drawn only for text that a human author wrote, not for blocks. An edit changes the
  // content and so the cards, while a mere change of presence does not search the text again.
  const urls = useMemo(
    () => (blocks || !isHumanAuthorType(authorType) ? [] : unfurlUrlsOf(content)),
    [blocks, authorType, content],
  );
  // Shared by the bars of both skins. Reactions are disabled until the message is sent, since
  // before that it has no stored id to react to.
  const reactionProps = {
    reactions,
    currentUserId,
    disabled: !isSent,
    onToggle: toggleReaction,
    onAdd: actions.addReaction,
  };
  // Without onOpenThread there is no reply action; the summary is still drawn, and opening it does
  // nothing.
  const openThread = () => actions.reply?.();
  return (
    <>
      {edit.draft !== null && !blocks ? (
        <MessageEditor draft={edit.draft} edit={edit} />
      ) : (
        <MessageContent
          message={message}
          blocks={blocks}
          knownChannelSlugs={props.knownChannelSlugs}
          onTaskOpen={canCreateTask ? showTask : undefined}
          onOpenArtifact={props.onOpenArtifact}
          onBlockAction={props.onBlockAction}
          isLate={props.isLate}
        />
      )}
      {isGrouped && hasMarks(message) && (
        <div className="msg-marks">
          <MessageMarks message={message} hasBlocks={false} />
        </div>
      )}
      <RunPlanCard message={message} />
      {message.sendStatus === "failed" && (
        <div className="msg-failed tone-danger">
          <Icon icon={CircleAlert} size="sm" />
          Failed to send
          {onRetrySend && (
            <Button small onClick={() => onRetrySend(id)}>
              Retry
            </Button>
          )}
        </div>
      )}
      {attachments.length > 0 && (
        <MessageAttachments
          files={attachments}
          skin={skin}
          onOpenImage={(file) => setDialog({ kind: "image", file })}
        />
      )}
      {urls.map((url) => (
        <LinkUnfurlCard key={url} url={url} />
      ))}
      {reactions.length > 0 &&
        (skin === "new" ? (
          <ReactionBar {...reactionProps} members={members} authorId={authorId} authorName={authorName} />
        ) : (
          <ClassicReactions {...reactionProps} />
        ))}
      {message.replyCount > 0 &&
        (skin === "new" ? (
          <ThreadSummary message={message} members={members} onOpen={openThread} />
        ) : (
          <ClassicThreadSummary message={message} onOpen={openThread} />
        ))}
    </>
  );
}
