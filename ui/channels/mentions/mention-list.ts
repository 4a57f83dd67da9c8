import { Bot, Route, User } from "lucide-react";
import type { ChannelMember, Skin } from "../record";
import type { TypeaheadRow } from "./typeahead-row";

/** The agent that finds the right one for a piece of work. */
export const TASK_ROUTER = "crewline";

export interface MentionSource {
  agentMembers: readonly ChannelMember[];
  /** Takes the place of the agents. */
  mentionableMembers?: readonly ChannelMember[];
  /** No members, yet they can be asked in a thread. */
  reachableAgents?: readonly ChannelMember[];
  agentDescriptions?: ReadonlyMap<string, string>;
}

export interface MentionCandidate {
  member: ChannelMember;
  isGuest: boolean;
  description: string;
}

/** Everybody who can be mentioned, the members first. */
export function mentionCandidates(source: MentionSource): MentionCandidate[] {
  const { agentMembers, mentionableMembers = agentMembers, reachableAgents = [], agentDescriptions } = source;
  const known = new Set(mentionableMembers.map(({ slug }) => slug));
  const candidate = (member: ChannelMember, isGuest: boolean): MentionCandidate => ({
    member,
    isGuest,
    description: (member.member_type === "agent" && agentDescriptions?.get(member.slug)) || "",
  });
  return [
    ...mentionableMembers.map((member) => candidate(member, false)),
    ...reachableAgents.filter(({ slug }) => !known.has(slug)).map((member) => candidate(member, true)),
  ];
}

/** A short query looks at names only: in descriptions it would find nearly everybody. */
export function matchingMentions(candidates: readonly MentionCandidate[], query: string): MentionCandidate[] {
  const wanted = query.toLowerCase();
  const holds = (text: string | undefined) => text?.toLowerCase().includes(wanted) ?? false;
  return candidates.filter(
    ({ member, description }) => holds(member.name) || holds(member.slug) || (wanted.length >= 3 && holds(description)),
  );
}

/** Whether to offer the task router in place of an empty list. */
export const offersTaskRouter = (
  candidates: readonly MentionCandidate[],
  matches: readonly MentionCandidate[],
  query: string,
): boolean =>
  matches.length === 0 &&
  query.length >= 2 &&
  query.toLowerCase() !== TASK_ROUTER &&
  candidates.some(({ member }) => member.slug === TASK_ROUTER && member.member_type === "agent");

export const taskRouterRow = (skin: Skin): TypeaheadRow => ({
  key: TASK_ROUTER,
  icon: Route,
  label: "Ask @crewline to route this",
  sub:
    skin === "new"
      ? "No direct match: the task router picks the right agent"
      : "no direct match — the task router picks the right agent",
  title: "No agent matches — describe the work to @crewline and the task router assigns the right agent",
});

const GUEST_TITLE = "Not a member — reachable as a thread-scoped guest (#546)";

export function mentionRow({ member, isGuest, description }: MentionCandidate, skin: Skin): TypeaheadRow {
  const isAgent = member.member_type === "agent";
  return {
    key: `${member.member_type}-${member.member_id}`,
    icon: isAgent ? Bot : User,
    face: { id: member.member_id, name: member.name || member.slug, isAgent },
    label: `@${member.slug}`,
    sub: [member.name, description].filter(Boolean).join(skin === "new" ? " · " : " — "),
    trailing: isGuest ? "guest" : isAgent ? (member.listen_mode ?? undefined) : "user",
    title: isGuest ? GUEST_TITLE : undefined,
  };
}
