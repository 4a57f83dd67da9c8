import type { UiMode } from "@shared/bridge";

/** The look a shell passes to a channel screen. */
export type Skin = UiMode;

/** A channel as the engine lists it. */
export interface Channel {
  id: string;
  slug: string;
  name: string;
  /** "dm", "task_room"; anything else is a plain channel. */
  type?: string;
  /** Only 0 means that the user has not joined. */
  is_member?: number | boolean;
  is_private?: boolean | number;
  /** "active" or "archived". */
  status?: string;
  /** The other person of a direct message. */
  peer_id?: string | null;
  peer_name?: string | null;
  /** The topic. */
  description?: string | null;
}

/** What a `#channel` link and the composer's suggestions need of a channel. */
export interface KnownChannel {
  name: string;
  slug: string;
  is_private?: boolean | number;
}

export interface ChannelMember {
  member_id: string;
  member_type: "user" | "agent";
  /** "admin" for the channel's admins, "guest", or another. */
  role: string;
  /** An agent's: "mention", "all" and so on. */
  listen_mode?: string | null;
  name: string;
  slug: string;
  email?: string | null;
  joined_at?: string;
  /** Only on agents that are offered although they are no members. */
  id?: string;
}

/** How far somebody has read. */
export interface ReadMarker {
  userId: string;
  userName: string;
  lastReadAt: string;
}

export interface ChannelUser {
  id: string;
  name: string;
  role?: string;
}

export const isMember = (channel: Channel): boolean => channel.is_member !== 0;
/** A deleted channel: its history can still be read, where something leads to it. */
export const isArchived = (channel: Pick<Channel, "status">): boolean => channel.status === "archived";
/** Whether the user can write in the channel and hears at once what happens there. */
export const takesPart = (channel: Channel): boolean => isMember(channel) && !isArchived(channel);
/** A private channel that the user has not joined, or has left: they may read nothing of it. */
export const isClosedToUser = (channel: Channel): boolean => !isMember(channel) && Boolean(channel.is_private);
export const isDirectMessage = (channel: Channel): boolean => channel.type === "dm";

/** What an agent can be asked about. */
export interface AskAgentItem {
  /** Absent for a message. */
  subject?: "pin" | "bookmark" | "file" | "link";
  content: string;
  authorId: string;
  authorName: string;
  authorType: string;
}
