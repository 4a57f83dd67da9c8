/*
 * Decides whether a member passes both the search text and the chosen kind.
 */
import type { ChannelMember } from "../record";

export type MemberKind = "all" | "human" | "agent";

export function memberMatchesFilter(member: ChannelMember, query: string, kind: MemberKind): boolean {
  // Compares two booleans, so a member whose type is not "agent" counts as human.
  if (kind !== "all" && (member.member_type === "agent") !== (kind === "agent")) return false;
  const wanted = query.trim().toLowerCase();
  // A blank query matches everybody, as each text includes the empty one.
  return [member.name, member.slug].some((text) => (text ?? "").toLowerCase().includes(wanted));
}
