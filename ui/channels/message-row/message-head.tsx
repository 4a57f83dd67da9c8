/*
 * Builds the line above a message: linked name, badges, time and marks. The skin chooses how the
 * name is shortened and how both the visible time and its tooltip are formatted, while the
 * dateTime attribute keeps createdAt as it came.
 */
import {
  authorDisplayName,
  formatMessageDateTime,
  formatMessageTime,
  messageDateTimeLabel,
  messageTimeLabel,
  stripControlChars,
} from "@core";
import type { ChannelMessage, Skin } from "../record";
import { AuthorBadges } from "./author-badges";
import { AuthorLink, type AuthorProfileProps } from "./author-link";
import { MessageMarks } from "./message-marks";

/** The classic skin knows no clock preference. */
export const timeLabel = (time: string, skin: Skin): string =>
  skin === "new" ? messageTimeLabel(time) : formatMessageTime(time);

const dateTimeLabel = (time: string, skin: Skin) =>
  skin === "new" ? messageDateTimeLabel(time) : formatMessageDateTime(time);

export interface MessageHeadProps extends AuthorProfileProps {
  hasBlocks: boolean;
}

const authorClass = ({ authorType }: ChannelMessage) => (authorType === "agent" ? "author cut bot" : "author cut");

/** Who wrote it, and when. */
export function MessageHead({ hasBlocks, ...profile }: MessageHeadProps) {
  // What is left after taking hasBlocks out goes to AuthorLink whole, so a field added to
  // AuthorProfileProps gets there by itself.
  const { message, skin } = profile;
  const { authorType, createdAt } = message;
  // Control characters go first, so that neither skin shows them and the new one doesn't shorten a
  // name that holds them.
  const fullName = stripControlChars(message.authorName);
  const name = skin === "new" ? authorDisplayName(fullName, authorType === "agent") : fullName;
  return (
    <div className="msg-head">
      <AuthorLink {...profile}>
        <span className={authorClass(message)}>{name}</span>
      </AuthorLink>
      <AuthorBadges message={message} skin={skin} />
      <time className="meta" dateTime={createdAt} title={dateTimeLabel(createdAt, skin)}>
        {timeLabel(createdAt, skin)}
      </time>
      <MessageMarks message={message} hasBlocks={hasBlocks} />
    </div>
  );
}
