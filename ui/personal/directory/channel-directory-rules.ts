/*
 * Holds the directory's choices, ordering and wording as plain functions, free of requests and
 * React state. The option lists are also the source of the types for filter and sort, so a new
 * option makes the compiler ask for a matching order or empty text. Rows are filtered first and
 * then sorted by the chosen order.
 */
import { buildSafeChatPrompt, countText, quoteUntrustedText } from "@core";
import type { DirectoryChannel } from "./channel-directory-client";

export const CHANNEL_DIRECTORY_SHOW_OPTIONS = [
  { value: "not-joined", label: "Not joined" },
  { value: "joined", label: "Joined" },
  { value: "all", label: "All channels" },
] as const;
export type ChannelDirectoryShow = (typeof CHANNEL_DIRECTORY_SHOW_OPTIONS)[number]["value"];

export const CHANNEL_DIRECTORY_SORT_OPTIONS = [
  { value: "name", label: "Name (A to Z)" },
  { value: "members", label: "Most members" },
  { value: "messages", label: "Most messages" },
] as const;
export type ChannelDirectorySort = (typeof CHANNEL_DIRECTORY_SORT_OPTIONS)[number]["value"];

type Order = (one: DirectoryChannel, other: DirectoryChannel) => number;

/**
 * With base sensitivity, case and accents do not count: "élan" and "Elan" compare as equal.
 */
const names = new Intl.Collator(undefined, { sensitivity: "base" });
/**
 * Equal names fall back to the slug, so the order does not depend on how the engine listed them.
 * "élan" with slug "a" comes before "Elan" with slug "c".
 */
const byName: Order = (one, other) =>
  names.compare(one.name, other.name) || (one.slug < other.slug ? -1 : one.slug > other.slug ? 1 : 0);

/**
 * Larger counts come first, and equal counts are ordered by name.
 */
const ORDERS: Record<ChannelDirectorySort, Order> = {
  name: byName,
  members: (one, other) => other.memberCount - one.memberCount || byName(one, other),
  messages: (one, other) => other.messageCount - one.messageCount || byName(one, other),
};

/**
 * `filter` returns a new array, so sorting in place leaves the caller's list untouched. For
 * "not-joined" the inner comparison is false, which keeps the rows whose `joined` is false.
 */
export const filterAndSortChannels = (
  channels: readonly DirectoryChannel[],
  show: ChannelDirectoryShow,
  sort: ChannelDirectorySort,
): DirectoryChannel[] =>
  channels.filter(({ joined }) => show === "all" || joined === (show === "joined")).sort(ORDERS[sort]);

export const channelCountsLine = ({ memberCount, messageCount }: DirectoryChannel): string =>
  `${countText(memberCount, "member")} · ${countText(messageCount, "message")}`;

const EMPTY_TEXTS: Record<ChannelDirectoryShow, { title: string; hint: string }> = {
  joined: {
    title: "You have not joined any public channels yet.",
    hint: "Switch to Not joined to find one.",
  },
  "not-joined": {
    title: "No more public channels to join.",
    hint: "You are in every public channel, or none exist yet.",
  },
  all: { title: "No public channels yet.", hint: "Create one from the Channels section in the sidebar." },
};

/**
 * A search that is only spaces counts as no search, as it does in the query.
 */
export const channelDirectoryEmptyText = (search: string, show: ChannelDirectoryShow) =>
  search.trim()
    ? { title: "No channels match that search.", hint: "Try a different word, or switch to All channels." }
    : EMPTY_TEXTS[show];

/**
 * The name also stands in the question, outside the block of details, so it is cleaned and cut to
 * 80 before use. The cap of 81 for Channel leaves room for those 80 characters and the "#" in
 * front. A missing description is left out instead of being sent as an empty field.
 */
export function channelHandoffDraft(channel: DirectoryChannel): string {
  const { slug, description, memberCount, messageCount, joined } = channel;
  const name = quoteUntrustedText(channel.name, 80);
  return buildSafeChatPrompt({
    question: `What is the #${name} channel for, and should I join it?`,
    blocks: [
      {
        label: "Channel details copied from the directory",
        fields: [
          ["Channel", `#${name}`],
          ["Slug", slug],
          ...(description ? [["Description", description] as const] : []),
          ["Members", memberCount],
          ["Messages", messageCount],
          ["I have joined it", joined ? "yes" : "no"],
        ],
        caps: { Channel: 81, Slug: 80, Description: 200 },
      },
    ],
    trailer: "My question: ",
  });
}
