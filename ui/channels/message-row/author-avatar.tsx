/*
 * Draws the picture beside a message. In the classic skin it is a span hidden from screen readers,
 * with an icon for agents and a letter for people and system authors alike; otherwise a core
 * component gets id and name.
 */
import { AgentRing, Avatar, Icon } from "@core";
import { Bot } from "lucide-react";
import { firstLetter } from "../reactions";
import type { ChannelMessage, Skin } from "../record";

export interface AuthorAvatarProps {
  message: ChannelMessage;
  skin: Skin;
}

export function AuthorAvatar({ message, skin }: AuthorAvatarProps) {
  const { authorId, authorName, authorType } = message;
  const isAgent = authorType === "agent";
  if (skin === "classic") {
    return (
      <span className={isAgent ? "avatar agent" : "avatar"} aria-hidden="true">
        {isAgent ? <Icon icon={Bot} /> : firstLetter(authorName)}
      </span>
    );
  }
  return isAgent ? <AgentRing id={authorId} name={authorName} /> : <Avatar id={authorId} name={authorName} />;
}
