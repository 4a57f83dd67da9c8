/*
 * Draws one open conversation: a head with its facts, a bar of actions, the first message and then
 * the replies. Actions go out through the callbacks in the props, and the pane shows their outcome
 * once its parent hands in a changed conversation; only Retry acts directly, by reloading the
 * replies. The first message is taken from the conversation itself, so it can be read while the
 * replies are still loading or have failed. Both kinds of message go through the same bubble.
 */
import { Banner, Bones, Button, Icon, IconButton, isComposingKeyEvent, type Loaded, messageTimeLabel } from "@core";
import { ArrowLeft, Sparkles, X } from "lucide-react";
import type { KeyboardEvent, ReactNode, RefObject } from "react";
import { useSpentBefore } from "../../../agents";
import { SaidText } from "../../message-row";
import type { ConversationReply } from "./conversation";
import { formatConversationSpan } from "./conversation-rules";
import {
  AuthorFace,
  type ConversationButtonsProps,
  ConversationSourceBadge,
  ConversationStatusBadge,
  ConversationTag,
  closing,
  PinButton,
  TagButton,
} from "./conversation-signs";

export interface ConversationPaneProps extends ConversationButtonsProps {
  ref: RefObject<HTMLElement | null>;
  /**
   * Value, error and loading are looked at together: the failure banner and the placeholder bones
   * are drawn only while there is no value, so a failed or running reload leaves the replies on
   * screen that were there before.
   */
  replies: Loaded<ConversationReply[]>;
  /**
   * Makes the title button busy. It is apart from disabled, which covers the pin, tag, status and
   * tag removal buttons, so titling does not by itself block those.
   */
  titling: boolean;
  error: string | null;
  /** It stands in the place of the list. */
  isAlone: boolean;
  /** Where there is no list beside it. */
  tagBar: ReactNode;
  onTitle: () => void;
  onDismissError: () => void;
  onClose: () => void;
}

/** One conversation with all that was said in it. */
export function ConversationPane(props: ConversationPaneProps) {
  const { ref, conversation, replies, disabled, titling, error, isAlone } = props;
  const { onChange, onTag, onTitle, onDismissError, onClose } = props;
  // These fields serve both the head and the first bubble. The replyCount leaves out the first
  // message, which is why the head adds one: no replies gives "1 msgs".
  const {
    title,
    authorId,
    authorName,
    authorType,
    source,
    status,
    replyCount,
    createdAt,
    lastReplyAt,
    tags,
    id,
    content,
  } = conversation;
  // Looked up further down with the reply object itself as the key, so the list given here has to
  // be the very one that is mapped over. Copying the replies in between would make each lookup
  // come back empty.
  const spent = useSpentBefore(replies.value);
  // The button shows what a click will do, not how things stand: a resolved conversation gives
  // "Reopen" and "open", any other gives "Close" and "closed".
  const { label, to } = closing(conversation);
  const onKeyDown = (event: KeyboardEvent) => {
    // An Escape that something inside the pane has already dealt with must not close the pane too,
    // and one pressed while composing text belongs to the input method.
    if (event.key !== "Escape" || event.defaultPrevented || isComposingKeyEvent(event.nativeEvent)) return;
    event.preventDefault();
    // Keeps the key from handlers further out, which could otherwise close something else with the
    // same press.
    event.stopPropagation();
    onClose();
  };
  return (
    <section ref={ref} className="detail-pane" aria-label={title} tabIndex={-1} onKeyDown={onKeyDown}>
      <header className="topic-head">
        {isAlone ? (
          <IconButton icon={ArrowLeft} label="Back to conversations" onClick={onClose} />
        ) : (
          <AuthorFace id={authorId} name={authorName} type={authorType} />
        )}
        <div className="grow">
          <h2 className="cut" title={title}>
            {title}
          </h2>
          <div className="facts">
            <span>{authorName}</span>
            <ConversationSourceBadge source={source} />
            <ConversationStatusBadge status={status} />
            <span>{`${replyCount + 1} msgs · ${formatConversationSpan(createdAt, lastReplyAt)}`}</span>
          </div>
        </div>
        {!isAlone && <IconButton icon={X} label="Close conversation" onClick={onClose} />}
      </header>
      <div className="topic-bar">
        <Button
          kind="quiet"
          small
          icon={Sparkles}
          title="Auto-title with AI"
          busy={titling}
          busyLabel="Titling…"
          onClick={onTitle}
        >
          Auto-title
        </Button>
        <PinButton conversation={conversation} disabled={disabled} onChange={onChange} />
        <TagButton disabled={disabled} onTag={onTag} />
        <Button kind="quiet" small title={label} disabled={disabled} onClick={() => onChange({ status: to })}>
          {label}
        </Button>
        {tags.map((tag) => (
          <ConversationTag key={tag} tag={tag}>
            <button
              type="button"
              className="chip-x"
              aria-label={`Remove tag ${tag}`}
              disabled={disabled}
              onClick={() => onChange({ tags: tags.filter((other) => other !== tag) })}
            >
              <Icon icon={X} size="sm" />
            </button>
          </ConversationTag>
        ))}
      </div>
      {props.tagBar}
      {error && (
        <Banner tone="danger" onDismiss={onDismissError}>
          {error}
        </Banner>
      )}
      <div className="scroll">
        <ConversationMessageBubble id={id} {...{ authorId, authorName, authorType, content, createdAt }} />
        {replies.error && !replies.value && (
          <Banner tone="danger" action={<Button onClick={() => void replies.reload()}>Retry</Button>}>
            {replies.error}
          </Banner>
        )}
        {replies.loading && !replies.value && <Bones shape="messages" count={2} />}
        {replies.value?.length === 0 && <p className="topic-none faint">No replies yet</p>}
        {replies.value?.map((reply) => (
          <ConversationMessageBubble key={reply.id} {...reply} spent={spent.get(reply)} />
        ))}
      </div>
    </section>
  );
}

/**
 * The first message fits this shape as well, since the conversation carries the same author,
 * content and time fields. It is given no cost, having no replies above it.
 */
interface ConversationMessageBubbleProps extends ConversationReply {
  /** What the replies above it cost. */
  spent?: number;
}

function ConversationMessageBubble(props: ConversationMessageBubbleProps) {
  const { authorId, authorName, authorType, content, createdAt, spent } = props;
  // Any type other than "agent", an empty one included, is drawn as a person. The flag sets the
  // style of the name and is also handed to SaidText, along with the cost.
  const isAgent = authorType === "agent";
  return (
    <article className="msg">
      <AuthorFace id={authorId} name={authorName} type={authorType} />
      <div className="msg-body">
        <header className="msg-head">
          <span className={isAgent ? "author bot" : "author"}>{authorName}</span>
          <time className="meta">{messageTimeLabel(createdAt)}</time>
        </header>
        <SaidText content={content} isAgent={isAgent} spent={spent} />
      </div>
    </article>
  );
}
