/*
 * Draws a human with the shared avatar, and any other member as an agent's picture on a gradient,
 * with initials as the fallback.
 */
import { Avatar, avatarGradient, nameInitials } from "@core";
import { AgentAvatar } from "./agent-avatar";
import type { MemberEntryView } from "./member-entry";

export interface ProfileAvatarProps {
  view: MemberEntryView;
  /** In pixels. */
  size: number;
}

/** A member's picture at the head of a profile. */
export function ProfileAvatar({ view, size }: ProfileAvatarProps) {
  const { id, name } = view;
  // A size of 40 gives 13.6, rounded to 14. React adds "px" to fontSize but not to a custom
  // property.
  const style = { "--avatar": `${size}px`, fontSize: Math.round(size * 0.34) };
  if (view.kind === "human") return <Avatar id={id} name={name} style={style} />;
  return (
    <span className="avatar agent" aria-hidden style={{ "--of": avatarGradient(id || name), ...style }}>
      <AgentAvatar avatar={view.avatar} fallback={nameInitials(name)} />
    </span>
  );
}
