/*
 * Holds the rules for conversations that need no rendering: which statuses and suggested tags
 * there are, which conversations a filter lets through and in what order, and how times are
 * worded. The functions change nothing they are given. Times arrive as strings and pass through
 * parseEngineTime; one that cannot be read sorts as the oldest and is written as an empty string.
 */
import { parseEngineTime, SHORT_DAY, type Tone, timeText } from "@core";
import type { ChannelConversation } from "./conversation";

interface ConversationStatus {
  key: string;
  label: string;
  tone: Tone;
}

/**
 * Kept under its own name because it is both a choice in the list and the fallback for a status
 * that is not known.
 */
const ACTIVE: ConversationStatus = { key: "active", label: "Active", tone: "working" };
export const CONVERSATION_STATUSES: readonly ConversationStatus[] = [
  ACTIVE,
  { key: "waiting", label: "Waiting", tone: "attention" },
  { key: "resolved", label: "Resolved", tone: "ok" },
];

/**
 * Gives a label and tone for any string, so badges and dots need no case of their own for an empty
 * or unknown status.
 */
export const conversationStatus = (status: string): ConversationStatus =>
  CONVERSATION_STATUSES.find(({ key }) => key === status) ?? ACTIVE;

export const CONVERSATION_CATEGORIES = ["urgent", "technical", "billing", "feedback", "question", "bug", "feature"];

/** Classes of the tags that are suggested; any other is neutral. */
export const CONVERSATION_TAG_TONES: Readonly<Record<string, string>> = {
  urgent: "red",
  technical: "blue",
  billing: "orange",
  feedback: "purple",
  question: "cyan",
  bug: "red",
  feature: "green",
};

/**
 * Unreadable times count as 0, since NaN in the comparison below would leave the order undefined.
 */
const lastActivity = ({ lastReplyAt, createdAt }: ChannelConversation) =>
  parseEngineTime(lastReplyAt || createdAt) ?? 0;

/** Those that fit, pinned ones first and then the latest. */
export function displayedConversations(
  all: readonly ChannelConversation[],
  status: string,
  search: string,
): ChannelConversation[] {
  const wanted = search.toLowerCase();
  const fits = ({ title, authorName, content, tags }: ChannelConversation) =>
    [title.toLowerCase(), authorName.toLowerCase(), content.toLowerCase(), ...tags].some((text) =>
      text.includes(wanted),
    );
  // The filter makes a new array, so sorting in place leaves the caller's list alone. Pinning
  // decides first: with one unpinned and other pinned the difference is 1, which puts other ahead.
  // Equal pins give 0, and the later activity wins.
  return all
    .filter((conversation) => (status === "all" || conversation.status === status) && (!wanted || fits(conversation)))
    .sort((one, other) => Number(other.pinned) - Number(one.pinned) || lastActivity(other) - lastActivity(one));
}

/**
 * Whole minutes, rounded down. An unreadable start gives NaN, which the callers test for before
 * comparing.
 */
const minutesFrom = (from: string, to: number) => Math.floor((to - (parseEngineTime(from) ?? Number.NaN)) / 60_000);

/** How long ago something was, as short as it gets. */
export function formatConversationAge(time: string, now = Date.now()): string {
  const minutes = minutesFrom(time, now);
  if (Number.isNaN(minutes)) return "";
  // Also catches times slightly ahead of this clock, whose minutes are negative.
  if (minutes < 1) return "now";
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours}h`;
  // 144 hours give "6d"; from 168 hours on the date itself is written.
  return hours < 7 * 24 ? `${Math.floor(hours / 24)}d` : timeText(SHORT_DAY, time);
}

/** How long people have talked. */
export function formatConversationSpan(start: string, last?: string | null, now = Date.now()): string {
  // Without a last reply the span runs until now, but a last reply that cannot be read gives an
  // empty string.
  const minutes = minutesFrom(start, last ? (parseEngineTime(last) ?? Number.NaN) : now);
  if (Number.isNaN(minutes)) return "";
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.floor(minutes / 60);
  // 90 minutes become "1h 30m". From a day on the hours are dropped, so 25 hours are just "1d".
  return hours < 24 ? `${hours}h ${minutes % 60}m` : `${Math.floor(hours / 24)}d`;
}
