/*
 * Draws one found message as a single button: an icon for agent or person, the author and time,
 * the marked text, then optional facts and a notice. It keeps no state, so the caller decides
 * whether the message is gone and what a press does. The channel and reply facts share one
 * wrapper, which is left out when neither is given.
 */
import { Icon } from "@core";
import { Bot, Hash, Reply, User } from "lucide-react";
import { MarkedText } from "./marked-text";
import { formatHitTime, type TextSegment } from "./matched-text";
import { MESSAGE_GONE_TEXT } from "./open-search-hit";

export interface SearchResultProps {
  authorName: string;
  isAgent: boolean;
  /**
   * Goes unchanged into the time element's dateTime, while the reader sees what formatHitTime
   * makes of it.
   */
  createdAt: string;
  segments: readonly TextSegment[];
  /** Named where several channels were searched. */
  channelName?: string;
  /** Said of a reply, such as "Reply in thread". */
  replyText?: string | false;
  /** The message was deleted, or may no longer be read. */
  isGone?: boolean;
  /**
   * Can still be called when isGone is set: the button is not disabled, so a press may try the
   * message again.
   */
  onOpen: () => void;
}

/** A message that a search has found. */
export function SearchResult(props: SearchResultProps) {
  const { authorName, isAgent, createdAt, segments, channelName, replyText, isGone, onOpen } = props;
  return (
    <button type="button" className="item search-result" onClick={onOpen}>
      <span className="mark">
        <Icon icon={isAgent ? Bot : User} label={isAgent ? "Agent" : "Person"} />
      </span>
      <span className="item-body">
        <span className="item-line">
          <span className={isAgent ? "bot cut" : "strong cut"}>{authorName}</span>
          <time className="meta search-time" dateTime={createdAt}>
            {formatHitTime(createdAt)}
          </time>
        </span>
        <span className="search-words">
          <MarkedText segments={segments} />
        </span>
        {(channelName || replyText) && (
          <span className="facts">
            {channelName && (
              <span className="cut">
                <Icon icon={Hash} size="sm" />
                {channelName}
              </span>
            )}
            {replyText && (
              <span>
                <Icon icon={Reply} size="sm" />
                {replyText}
              </span>
            )}
          </span>
        )}
        {isGone && (
          <span className="field-note tone-danger" role="status">
            {MESSAGE_GONE_TEXT}
          </span>
        )}
      </span>
    </button>
  );
}
