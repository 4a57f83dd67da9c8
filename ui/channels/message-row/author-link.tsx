import { type MouseEvent, type ReactNode, useContext } from "react";
import { authorProfileWiring, ProfileOpenContext } from "../members";
import type { ChannelMember, ChannelMessage, Skin } from "../record";

export interface AuthorProfileProps {
  message: ChannelMessage;
  skin: Skin;
  members?: ChannelMember[];
  /** Where no profile pane can open. */
  onOpenCard: (member: ChannelMember, anchor: DOMRect) => void;
}

interface AuthorLinkProps extends AuthorProfileProps {
  /** The picture leads where the name does; the keyboard needs only one of them. */
  isPicture?: boolean;
  children: ReactNode;
}

/** The person, when the author is one and still belongs to the channel. */
function authorMember({ authorId, authorType }: ChannelMessage, members: ChannelMember[] | undefined) {
  if (authorType !== "user") return undefined;
  return members?.find((member) => member.member_type === "user" && member.member_id === authorId);
}

/** A name or picture that opens its author's profile. It is drawn again only with its row. */
export function AuthorLink({ message, skin, members, onOpenCard, isPicture, children }: AuthorLinkProps) {
  const context = useContext(ProfileOpenContext);
  const member = authorMember(message, members);
  const { target, open, props, wrap } = authorProfileWiring({
    context,
    skin,
    membersKnown: members !== undefined,
    isAgent: message.authorType === "agent",
    isMember: member !== undefined,
    message,
  });
  if (!target && !member) return children;

  const onClick = (event: MouseEvent<HTMLButtonElement>) => {
    if (open(event) || !member) return;
    event.stopPropagation();
    onOpenCard(member, event.currentTarget.getBoundingClientRect());
  };
  return wrap(
    <button
      type="button"
      className={isPicture ? "author-picture" : "author-link"}
      {...props}
      onClick={onClick}
      tabIndex={isPicture ? -1 : undefined}
      aria-hidden={isPicture || undefined}
    >
      {children}
    </button>,
  );
}
