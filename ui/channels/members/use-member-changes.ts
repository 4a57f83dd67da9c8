/*
 * Sends removals and changes of listen mode to the engine and passes the resulting list to
 * onMembersChange. The hook holds no list of its own: edits are worked out from the members it was
 * given, while a reload replaces them with the engine's list. Both writes are filed under the
 * member's id.
 */
import { requestJson, safePath, useWrites } from "@core";
import { z } from "zod";
import { useStableCallback } from "../list/use-stable-callback";
import type { ChannelMember } from "../record";
import { nextListenMode } from "./listen-mode";

/**
 * Only member_id is checked and the other fields pass through untouched. One entry without it
 * fails the whole answer, and reload then changes nothing.
 */
const detail = z.object({
  members: z.array(z.custom<ChannelMember>((member) => z.object({ member_id: z.string() }).safeParse(member).success)),
});

export interface MemberChangesOptions {
  channelSlug: string;
  members: readonly ChannelMember[];
  onMembersChange: (members: ChannelMember[]) => void;
}

/** What a channel's admins can do with its members. The list changes only once the engine has done it. */
export function useMemberChanges({ channelSlug, members, onMembersChange }: MemberChangesOptions) {
  const writes = useWrites();
  const path = safePath`/api/channels/${channelSlug}`;
  const memberPath = (id: string) => `${path}/members/${encodeURIComponent(id)}`;
  // The update returns an empty array to drop a member and an array of one to keep or replace it.
  const change = useStableCallback((update: (member: ChannelMember) => ChannelMember[]) =>
    onMembersChange(members.flatMap(update)),
  );

  const remove = ({ member_id: id, name }: ChannelMember) =>
    writes.write(
      id,
      () => requestJson(memberPath(id), { method: "DELETE", failure: `Could not remove ${name}.` }),
      () => change((member) => (member.member_id === id ? [] : [member])),
    );

  const cycleMode = ({ member_id: id, name, listen_mode }: ChannelMember) => {
    // Worked out once, so the mode sent and the mode shown afterwards are the same.
    const listenMode = nextListenMode(listen_mode);
    const failure = `Could not change when ${name} answers.`;
    return writes.write(
      id,
      () => requestJson(memberPath(id), { method: "PUT", json: { listenMode }, failure }),
      () => change((member) => [member.member_id === id ? { ...member, listen_mode: listenMode } : member]),
    );
  };

  /** Leaves the list as it is when it cannot be read. */
  const reload = useStableCallback(() =>
    requestJson(path, { parse: detail.parse }).then(
      (answer) => onMembersChange(answer.members),
      () => undefined,
    ),
  );

  return { writes, remove, cycleMode, reload };
}
