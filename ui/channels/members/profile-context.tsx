/*
 * Passes down how to open a profile and what is needed to show one. The provider fills two
 * contexts: a full one that changes with members, presence and agents, and a small one that
 * changes only with the open function. Links read the small one, so a change of presence does not
 * make them render again through context. Without an open function both hold null and links show
 * their bare children.
 */
import { useLoaded } from "@core";
import { createContext, type ReactNode, useContext, useMemo } from "react";
import type { ChannelMember } from "../record";
import { type MemberEntryView, type ProfileTarget, rosterMemberView } from "./member-entry";
import type { RosterIndex } from "./roster-agent";
import { USER_AGENTS } from "./user-agents";

export interface ProfileOpener {
  open: (target: ProfileTarget) => void;
}

export interface ProfileContextValue extends ProfileOpener {
  members: readonly ChannelMember[];
  online: ReadonlySet<string>;
  agents: RosterIndex;
  view: (target: ProfileTarget) => MemberEntryView;
}

/**
 * One shared map: a new one on each render would defeat the memo in the provider.
 */
const NO_AGENTS: RosterIndex = new Map();

/** Null where no profile can be opened beside the messages. */
export const ProfileContext = createContext<ProfileContextValue | null>(null);

/** The names of authors need no more than this, and it stays the same while people come and go. */
export const ProfileOpenContext = createContext<ProfileOpener | null>(null);

export interface ProfilePaneProviderProps {
  open?: (target: ProfileTarget) => void;
  members: readonly ChannelMember[];
  online: ReadonlySet<string>;
  children: ReactNode;
}

export function ProfilePaneProvider({ open, members, online, children }: ProfilePaneProviderProps) {
  const agents = useLoaded(open ? "all" : null, USER_AGENTS).value ?? NO_AGENTS;

  // A change in any of the four makes a new value and renders all readers of ProfileContext again.
  const context = useMemo(
    () =>
      open
        ? {
            open,
            members,
            online,
            agents,
            view: (target: ProfileTarget) => rosterMemberView(target, members, agents, online),
          }
        : null,
    [open, members, online, agents],
  );
  // Stays the same only as long as the caller passes the same function; one created on each render
  // would update every link.
  const opener = useMemo(() => (open ? { open } : null), [open]);
  return (
    <ProfileOpenContext value={opener}>
      <ProfileContext value={context}>{children}</ProfileContext>
    </ProfileOpenContext>
  );
}

export interface MemberProfileLinkProps {
  enabled: boolean;
  target: ProfileTarget;
  children: ReactNode;
}

/** A name that opens its profile, where that is possible. */
export function MemberProfileLink({ enabled, target, children }: MemberProfileLinkProps) {
  const opener = useContext(ProfileOpenContext);
  // The children come back without a wrapper, so a name that cannot be opened is no button.
  if (!enabled || !opener) return children;
  return (
    <button
      type="button"
      className="author-link"
      aria-label={`View profile: ${target.name}`}
      onClick={() => opener.open(target)}
    >
      {children}
    </button>
  );
}
