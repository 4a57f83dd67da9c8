/*
 * Small parts from which the rows, the cards and the pane are put together: badges, dots, faces,
 * tags and the buttons that act on a conversation. They keep no state; the buttons turn a click
 * into a wanted change, or a call to onTag, and leave the sending to whoever passed the callbacks.
 * Labels and colours are looked up in the rules, so a status or tag looks alike wherever it
 * appears.
 */
import { AgentRing, Avatar, Icon, IconButton, StateLabel } from "@core";
import { Globe, Hash, type LucideIcon, Pin, RotateCcw, Tag, X } from "lucide-react";
import type { ReactNode } from "react";
import type { ChannelConversation, ConversationChange } from "./conversation";
import { CONVERSATION_TAG_TONES, conversationStatus } from "./conversation-rules";

export const ConversationSourceBadge = ({ source }: { source: string }) => (
  <StateLabel icon={source === "slack" ? Hash : Globe} tone={source === "slack" ? "review" : undefined}>
    {source === "slack" ? "Slack" : "Web"}
  </StateLabel>
);

/**
 * The label is written out here, so the dot within it needs no name of its own.
 */
export function ConversationStatusBadge({ status }: { status: string }) {
  const { label, tone } = conversationStatus(status);
  return (
    <StateLabel tone={tone}>
      <span className="dot" />
      {label}
    </StateLabel>
  );
}

/**
 * Has no text beside it, so the label is given to screen readers and as a tooltip; colour alone
 * would not tell the status.
 */
export function StatusDot({ status }: { status: string }) {
  const { label, tone } = conversationStatus(status);
  return <span className={`dot tone-${tone}`} role="img" aria-label={label} title={label} />;
}

/** An engine may not say whose id it is; the name gives a colour then. */
export const AuthorFace = ({ id, name, type, small }: { id: string; name: string; type: string; small?: boolean }) => {
  // Both components take the same props, so only the choice between them depends on the type.
  const Face = type === "agent" ? AgentRing : Avatar;
  return <Face id={id || undefined} name={name} size={small ? "sm" : "md"} />;
};

/**
 * Children come after the word, within the same chip; the pane puts its remove button there.
 */
export const ConversationTag = ({ tag, children }: { tag: string; children?: ReactNode }) => (
  <span className={`topic-tag ${CONVERSATION_TAG_TONES[tag] ?? ""}`}>
    {tag}
    {children}
  </span>
);

export interface ConversationButtonsProps {
  conversation: ChannelConversation;
  disabled: boolean;
  onChange: (change: ConversationChange) => void;
  onTag: () => void;
}

/**
 * What is sent differs from what is read: the target is "open" or "closed", while a closed
 * conversation has the status "resolved". The helper withChange translates between the two after a
 * change.
 */
export const closing = ({ status }: ChannelConversation): { label: string; icon: LucideIcon; to: "open" | "closed" } =>
  status === "resolved" ? { label: "Reopen", icon: RotateCcw, to: "open" } : { label: "Close", icon: X, to: "closed" };

/**
 * Asks for the opposite of the pin in the conversation it was given, so it needs the latest known
 * one to toggle properly.
 */
export const PinButton = ({ conversation, disabled, onChange }: Omit<ConversationButtonsProps, "onTag">) => (
  <IconButton
    icon={Pin}
    size="sm"
    className={conversation.pinned ? "tone-attention" : undefined}
    label={conversation.pinned ? "Unpin" : "Pin"}
    disabled={disabled}
    onClick={() => onChange({ pinned: !conversation.pinned })}
  />
);

/**
 * Sends no change itself, as the tag is still to be chosen.
 */
export const TagButton = ({ disabled, onTag }: Pick<ConversationButtonsProps, "disabled" | "onTag">) => (
  <IconButton icon={Tag} size="sm" label="Add tag" disabled={disabled} onClick={onTag} />
);

export const PinMark = () => <Icon icon={Pin} size="sm" className="tone-attention" role="img" aria-label="Pinned" />;
