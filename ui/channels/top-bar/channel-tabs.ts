/*
 * Defines the channel tabs in one table, from which the key type, the list of keys and the tabs of
 * a given channel are derived. A tab shows if its place fits the channel and the user can get an
 * answer there. The ids that tie tabs to their panel are made here too.
 */
import {
  Bookmark,
  Brain,
  Code,
  DoorOpen,
  FileText,
  Folder,
  List,
  type LucideIcon,
  MessageSquare,
  MessagesSquare,
  Newspaper,
  Pin,
  Plug,
  Search,
  Settings,
  SquareCheck,
} from "lucide-react";
import { type Channel, isClosedToUser, isDirectMessage, takesPart } from "../record";

type TabPlace = "everywhere" | "channels" | "task rooms" | "code";

/** In the order in which they stand. The icons are the classic look's. */
const TABS = [
  ["messages", "Messages", MessageSquare, "everywhere"],
  ["code", "Code", Code, "code"],
  ["room", "Room", DoorOpen, "task rooms"],
  ["conversations", "Topics", MessagesSquare, "channels"],
  ["lists", "Lists", List, "channels"],
  ["canvas", "Canvas", FileText, "channels"],
  ["tasks", "Tasks", SquareCheck, "channels"],
  ["memory", "Memory", Brain, "channels"],
  ["config", "Config", Settings, "channels"],
  ["connectors", "Connectors", Plug, "channels"],
  ["search", "Search", Search, "everywhere"],
  ["digest", "Digest", Newspaper, "channels"],
  ["pinned", "Pins", Pin, "everywhere"],
  ["bookmarks", "Bookmarks", Bookmark, "everywhere"],
  ["files", "Files", Folder, "everywhere"],
] as const satisfies readonly (readonly [string, string, LucideIcon, TabPlace])[];

/**
 * Taken from the table, so a new row there extends the type as well.
 */
export type ChannelTabKey = (typeof TABS)[number][0];
export const CHANNEL_TAB_KEYS = TABS.map(([key]) => key);
export type TabBadges = Partial<Record<ChannelTabKey, number>>;

export interface ChannelTab {
  key: ChannelTabKey;
  label: string;
  icon: LucideIcon;
}

/** The tabs that a channel has. */
export function channelTabs(channel: Channel, hasCode: boolean): ChannelTab[] {
  const isAnswered = (key: ChannelTabKey) => {
    // Comes first, as a closed channel keeps only its messages, whatever else would fit.
    if (isClosedToUser(channel)) return key === "messages";
    // They are answered over the connection, which only members have.
    return takesPart(channel) || (key !== "search" && key !== "digest");
  };
  const isDm = isDirectMessage(channel);
  // A direct message has only the tabs from "everywhere", unless its type is task_room, and no
  // code even with hasCode.
  const has: Record<TabPlace, boolean> = {
    everywhere: true,
    channels: !isDm,
    "task rooms": channel.type === "task_room",
    code: hasCode && !isDm,
  };
  return TABS.filter(([key, , , place]) => has[place] && isAnswered(key)).map(([key, label, icon]) => ({
    key,
    label,
    icon,
  }));
}

/**
 * The tabs name this id in aria-controls, so the panel element has to carry it.
 */
export const TAB_PANEL_ID = "chan-tabpanel";
export const tabId = (key: ChannelTabKey): string => `chan-tab-${key}`;
