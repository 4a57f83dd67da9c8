import type { ChannelMember, ChannelUser } from "../record";

/** Whether somebody may change a channel: its admins may, and those of the workspace. */
export const isChannelAdmin = (
  user: Pick<ChannelUser, "id" | "role"> | null | undefined,
  members: readonly ChannelMember[],
): boolean =>
  user != null &&
  (user.role === "admin" || members.some(({ member_id, role }) => member_id === user.id && role === "admin"));
