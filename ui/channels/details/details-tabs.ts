/*
 * Decides which tabs of the details a user gets and whether they may edit the channel. Rights come
 * first, since the tab list is built from them, and a wanted tab is then checked against that
 * list.
 */
import type { Tab } from "@core";
import { isChannelAdmin } from "../members/channel-admin";
import { type Channel, type ChannelMember, type ChannelUser, isDirectMessage } from "../record";

export type DetailsTab = "about" | "members" | "agents" | "settings";

/**
 * False for every direct message, even for an admin.
 */
export const mayEditChannel = (
  channel: Channel,
  user: ChannelUser | null,
  members: readonly ChannelMember[],
): boolean => !isDirectMessage(channel) && isChannelAdmin(user, members);

export function detailsTabsFor(members: readonly ChannelMember[], mayEdit: boolean): Tab<DetailsTab>[] {
  // Agents count twice: with three people and two agents, "Members" shows 5 and "Agents and apps"
  // shows 2.
  const agents = members.filter((member) => member.member_type === "agent");
  const tabs: Tab<DetailsTab>[] = [
    { value: "about", label: "About" },
    { value: "members", label: "Members", count: members.length },
    { value: "agents", label: "Agents and apps", count: agents.length },
  ];
  return mayEdit ? [...tabs, { value: "settings", label: "Settings" }] : tabs;
}

/** The tab that was asked for, when this user has it. */
export const resolveDetailsTab = (tabs: readonly Tab<DetailsTab>[], wanted: DetailsTab): DetailsTab =>
  tabs.some(({ value }) => value === wanted) ? wanted : "about";
