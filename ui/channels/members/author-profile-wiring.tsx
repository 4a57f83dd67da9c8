/*
 * Decides what the name of a message's author can do, and gives the caller a target, an opener,
 * props and a wrapper. Where no profile can open, all of them still exist but do nothing of the
 * kind, so the caller can apply them without asking first.
 */
import { isComposingKeyEvent } from "@core";
import type { HTMLAttributes, KeyboardEvent, ReactElement, SyntheticEvent } from "react";
import type { ChannelMessage, Skin } from "../record";
import type { ProfileTarget } from "./member-entry";
import { MemberHoverTrigger } from "./member-hover-trigger";
import type { ProfileOpener } from "./profile-context";

export interface AuthorProfileOptions {
  context: ProfileOpener | null;
  skin: Skin;
  membersKnown: boolean;
  isAgent: boolean;
  /** The author is a person who belongs to the channel. */
  isMember: boolean;
  message: Pick<ChannelMessage, "authorId" | "authorName">;
}

export interface AuthorProfileWiring {
  target: ProfileTarget | null;
  /** Opens the profile beside the messages. False where none can open. */
  open: (event: SyntheticEvent) => boolean;
  props: HTMLAttributes<HTMLElement>;
  wrap: (element: ReactElement<HTMLAttributes<HTMLElement>>) => ReactElement;
}

/** What the name of a message's author does. */
export function authorProfileWiring(options: AuthorProfileOptions): AuthorProfileWiring {
  const { context, skin, membersKnown, isAgent, isMember, message } = options;
  // A person must belong to the channel, while an agent need not. Until the members are known,
  // neither opens.
  if (skin !== "new" || !context || !membersKnown || !(isAgent || isMember)) {
    return { target: null, open: () => false, props: { title: "View profile" }, wrap: (element) => element };
  }
  const memberType = isAgent ? "agent" : "user";
  const target: ProfileTarget = { memberId: message.authorId, name: message.authorName, memberType };
  const open = (event: SyntheticEvent) => {
    // Stops the browser's own answer, such as scrolling at the space bar, and the next line keeps
    // the event from handlers further out.
    event.preventDefault();
    event.stopPropagation();
    context.open(target);
    return true;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter also confirms a word in an input method; such a key press must not open the profile.
    if ((event.key === "Enter" || event.key === " ") && !isComposingKeyEvent(event.nativeEvent)) open(event);
  };
  return {
    target,
    open,
    props: { onKeyDown },
    wrap: (element) => <MemberHoverTrigger target={target}>{element}</MemberHoverTrigger>,
  };
}
