/*
 * Draws one toggle button per emoji and a last button for adding another. Names for the tooltips
 * are resolved here from members and author, while `reactionSummaryText` makes the sentence;
 * clicks only go up to the parent, which has to pass changed `reactions` back. Each emoji may
 * occur once in the list, as it serves as the key.
 */
import { countText, Icon, Tooltip } from "@core";
import { SmilePlus } from "lucide-react";
import type { ChannelMember, MessageReaction } from "../record";
import { emojiShortcode } from "./emoji-shortcodes";
import { reactionSummaryText } from "./reaction-summary";

export interface ReactionBarProps {
  reactions: MessageReaction[];
  currentUserId?: string;
  members?: ChannelMember[];
  /** The message's author, who need not be a member any more. */
  authorId: string;
  authorName: string;
  /** The message has no id yet that a reaction could name. */
  disabled?: boolean;
  onToggle: (emoji: string) => void;
  onAdd: () => void;
}

/** The reactions under a message. */
export function ReactionBar(props: ReactionBarProps) {
  const { reactions, currentUserId, members = [], authorId, authorName, disabled, onToggle, onAdd } = props;
  // Ids are compared with both `member_id` and `id`. An author who has left still gets a name
  // through `authorName`; for others the result is undefined, which the summary turns into
  // "Someone".
  const nameOf = (userId: string) =>
    members.find((member) => member.member_id === userId || member.id === userId)?.name ??
    (userId === authorId ? authorName : undefined);
  return (
    <div className="reactions">
      {reactions.map(({ emoji, count, users }) => (
        <Tooltip key={emoji} label={reactionSummaryText(emoji, users, { currentUserId, nameOf })}>
          <button
            type="button"
            className="react"
            aria-pressed={users.some((id) => id === currentUserId)}
            aria-label={`${emojiShortcode(emoji)} ${countText(count, "reaction")}`}
            disabled={disabled}
            onClick={() => onToggle(emoji)}
          >
            {emoji} <span>{count}</span>
          </button>
        </Tooltip>
      ))}
      <Tooltip label="Add reaction">
        <button type="button" className="react add" aria-label="Add reaction" disabled={disabled} onClick={onAdd}>
          <Icon icon={SmilePlus} />
        </button>
      </Tooltip>
    </div>
  );
}
