/*
 * Draws a message's reactions as toggle buttons, followed by one that adds another. It keeps no
 * state: pressing reports the emoji through onToggle, and the new counts arrive with the props.
 */
import { countText, Icon } from "@core";
import { SmilePlus } from "lucide-react";
import type { ReactionBarProps } from "./reaction-bar";

type ClassicReactionsProps = Pick<ReactionBarProps, "reactions" | "currentUserId" | "disabled" | "onToggle" | "onAdd">;

/**
 * A button counts as pressed when the current user's id is among its users. The title counts those
 * users, while the visible number is the reaction's own `count`.
 */
export const ClassicReactions = ({ reactions, currentUserId, disabled, onToggle, onAdd }: ClassicReactionsProps) => (
  <div className="reactions">
    {reactions.map(({ emoji, count, users }) => (
      <button
        key={emoji}
        type="button"
        className="react"
        aria-pressed={users.some((id) => id === currentUserId)}
        title={`${countText(users.length, "person", "people")} reacted`}
        disabled={disabled}
        onClick={() => onToggle(emoji)}
      >
        {emoji} <span>{count}</span>
      </button>
    ))}
    <button
      type="button"
      className="react add"
      aria-label="Add reaction"
      title="Add reaction"
      disabled={disabled}
      onClick={onAdd}
    >
      <Icon icon={SmilePlus} />
    </button>
  </div>
);
