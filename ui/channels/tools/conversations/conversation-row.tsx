/*
 * Draws a conversation as an entry to choose from, either as a wide row with quick actions or as a
 * compact card. Both are one large button that calls onOpen, mark the open entry with aria-current
 * and hand the keyboard focus back to the entry that was open last. They share the helpers for age
 * and message count, so the two forms agree on these. Nothing is changed here: the row's actions
 * only report the wanted change to the parent.
 */
import { beginningOf, Clamp, Icon, IconButton, takeLostFocus } from "@core";
import { MessageSquare } from "lucide-react";
import { messageWords, withoutFormatting } from "../../record";
import type { ChannelConversation } from "./conversation";
import { formatConversationAge } from "./conversation-rules";
import {
  AuthorFace,
  type ConversationButtonsProps,
  ConversationSourceBadge,
  ConversationTag,
  closing,
  PinButton,
  PinMark,
  StatusDot,
  TagButton,
} from "./conversation-signs";

/**
 * What the row and the card have in common. The row adds the button props to it, while the card
 * does without them because it offers no actions.
 */
interface EntryProps {
  conversation: ChannelConversation;
  isOpen: boolean;
  /** It was open last: the keyboard goes on here. */
  wasOpen: boolean;
  onOpen: () => void;
}

/**
 * A missing reply time can be null, undefined or an empty string, and all of these fall back to
 * the time of the first message.
 */
const ageOf = ({ lastReplyAt, createdAt }: ChannelConversation) => formatConversationAge(lastReplyAt || createdAt);

/**
 * Takes the whole conversation spread as props but reads just the number of replies. The first
 * message is added, so 4 replies show as 5.
 */
const Count = ({ replyCount }: ChannelConversation) => (
  <span>
    <Icon icon={MessageSquare} size="sm" />
    {replyCount + 1}
  </span>
);

/**
 * The quick actions stand beside the large button and not within it, as HTML does not allow a
 * button inside another. They are left out while the entry is open. The preview takes the last
 * reply, or the first message if there is none, strips its formatting and shortens it; of the
 * participants just the first two are named.
 */
export function ConversationRow(props: EntryProps & ConversationButtonsProps) {
  const { conversation, isOpen, wasOpen, onOpen, disabled, onChange, onTag } = props;
  const { title, status, pinned, authorName, source, lastReplyContent, content, tags, participants } = conversation;
  // Label, icon and target status come from one place, which keeps this icon button in step with
  // the text button in the pane.
  const { label, icon, to } = closing(conversation);
  return (
    <li className="topic-row">
      <button
        type="button"
        className="item"
        aria-current={isOpen || undefined}
        ref={wasOpen ? takeLostFocus : undefined}
        onClick={onOpen}
      >
        <span className="mark">
          <StatusDot status={status} />
        </span>
        <span className="item-body">
          <span className="item-line">
            {pinned && <PinMark />}
            <span className="item-title strong cut">{title}</span>
            <span className="item-end">{ageOf(conversation)}</span>
          </span>
          <span className="facts">
            <span>{authorName}</span>
            <ConversationSourceBadge source={source} />
          </span>
          <span className="topic-words cut">
            {beginningOf(withoutFormatting(messageWords(lastReplyContent || content)))}
          </span>
          <span className="facts">
            {tags.map((tag) => (
              <ConversationTag key={tag} tag={tag} />
            ))}
            <Count {...conversation} />
            {participants.length > 0 && <span>{participants.slice(0, 2).join(", ")}</span>}
          </span>
        </span>
      </button>
      {!isOpen && (
        <span className="topic-acts">
          <PinButton conversation={conversation} disabled={disabled} onChange={onChange} />
          <TagButton disabled={disabled} onTag={onTag} />
          <IconButton
            icon={icon}
            size="sm"
            label={label}
            disabled={disabled}
            onClick={() => onChange({ status: to })}
          />
        </span>
      )}
    </li>
  );
}

/**
 * Has less room than the row, so it shows the author's face instead of a preview and stops after
 * three tags: with five tags the last two are not drawn, and nothing tells that there are more.
 */
export function ConversationCard({ conversation, isOpen, wasOpen, onOpen }: EntryProps) {
  const { title, status, pinned, authorId, authorName, authorType, source, tags } = conversation;
  return (
    <li>
      <button
        type="button"
        className="topic-card"
        aria-current={isOpen || undefined}
        ref={wasOpen ? takeLostFocus : undefined}
        onClick={onOpen}
      >
        <span className="item-line">
          <AuthorFace id={authorId} name={authorName} type={authorType} small />
          <span className="grow cut">{authorName}</span>
          {pinned && <PinMark />}
          <StatusDot status={status} />
        </span>
        <Clamp className="strong">{title}</Clamp>
        <span className="facts">
          {tags.slice(0, 3).map((tag) => (
            <ConversationTag key={tag} tag={tag} />
          ))}
          <ConversationSourceBadge source={source} />
          <Count {...conversation} />
          <span>{ageOf(conversation)}</span>
        </span>
      </button>
    </li>
  );
}
