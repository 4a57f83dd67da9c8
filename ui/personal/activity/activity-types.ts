/*
 * Holds the fixed vocabulary of the activity views: the words, badge and icon for each type of
 * activity, the tabs, the type filters and the short marks for actors. Records carry their type as
 * a plain string, so lookups go through activityType, which has an answer for unknown types too.
 * The tab union is derived from the tab list, which keeps the two in step.
 */
import {
  Activity,
  AtSign,
  Brain,
  ListTree,
  type LucideIcon,
  MessageSquare,
  MessageSquareText,
  Pin,
  Plug,
  Settings2,
  Smile,
  SquareCheck,
  SquarePen,
  SquarePlus,
  UserMinus,
  UserPlus,
  Zap,
} from "lucide-react";

export type ActivityBadge = "mention" | "thread" | "assign" | "app" | "reaction";

interface ActivityType {
  label: string;
  /** Stands after the actor's name. */
  verb: string;
  badge: ActivityBadge;
  icon: LucideIcon;
}

/**
 * The keys are the activityType strings that records carry, and ACTIVITY_TYPE_FILTERS repeats some
 * of them, so a renamed key must change in both places.
 */
export const ACTIVITY_TYPES: Readonly<Record<string, ActivityType>> = {
  message_sent: { label: "Messages", verb: "sent a message", badge: "mention", icon: MessageSquare },
  agent_responded: { label: "Agent Responses", verb: "responded", badge: "thread", icon: MessageSquareText },
  task_created: { label: "Tasks Created", verb: "created a task", badge: "assign", icon: SquarePlus },
  task_updated: { label: "Tasks Updated", verb: "updated a task", badge: "assign", icon: SquarePen },
  task_completed: { label: "Tasks Completed", verb: "completed a task", badge: "assign", icon: SquareCheck },
  memory_created: { label: "Memory Created", verb: "saved a memory", badge: "thread", icon: Brain },
  memory_updated: { label: "Memory Updated", verb: "updated a memory", badge: "thread", icon: Brain },
  config_updated: { label: "Config Changes", verb: "changed configuration", badge: "app", icon: Settings2 },
  reaction_added: { label: "Reactions", verb: "added a reaction", badge: "reaction", icon: Smile },
  orchestrator_plan: { label: "Orchestrator Plans", verb: "created a plan", badge: "thread", icon: ListTree },
  member_joined: { label: "Members Joined", verb: "joined the channel", badge: "assign", icon: UserPlus },
  member_left: { label: "Members Left", verb: "left the channel", badge: "assign", icon: UserMinus },
  connector_event: { label: "Connector Events", verb: "triggered a connector event", badge: "app", icon: Plug },
  hook_executed: { label: "Hooks", verb: "ran a hook", badge: "app", icon: Zap },
  message_pinned: { label: "Pins", verb: "pinned a message", badge: "mention", icon: Pin },
};

/**
 * The own-property test matters because the key is free text: "constructor" would otherwise find a
 * function inherited from Object.prototype. An unknown key such as "poll_closed" serves as its own
 * label and verb, with the general icon.
 */
export const activityType = (key: string): ActivityType =>
  (Object.hasOwn(ACTIVITY_TYPES, key) ? ACTIVITY_TYPES[key] : undefined) ?? {
    label: key,
    verb: key,
    badge: "mention",
    icon: Activity,
  };

/**
 * "as const" keeps the values as literals, from which ActivityTab is built. A new tab also needs
 * its case in isInTab, whose switch has no default.
 */
export const ACTIVITY_TABS = [
  { value: "all", label: "All" },
  { value: "mentions", label: "Mentions" },
  { value: "threads", label: "Threads" },
  { value: "dms", label: "DMs" },
  { value: "reactions", label: "Reactions" },
] as const;
export type ActivityTab = (typeof ACTIVITY_TABS)[number]["value"];

/**
 * An empty list means no restriction: the feed then leaves the types parameter out of its request.
 * Types that no other entry names, such as hook_executed, can be seen under All alone.
 */
export const ACTIVITY_TYPE_FILTERS: readonly { label: string; types: readonly string[] }[] = [
  { label: "All", types: [] },
  { label: "Messages", types: ["message_sent", "agent_responded"] },
  { label: "Tasks", types: ["task_created", "task_updated", "task_completed"] },
  { label: "Reactions", types: ["reaction_added"] },
  { label: "Members", types: ["member_joined", "member_left"] },
];

/** What kind of actor it was, for rows that do not show a face. */
export const ACTOR_TYPE_BADGES: Readonly<Record<string, string>> = {
  agent: "AI",
  orchestrator: "ORCH",
  system: "SYS",
  connector: "CON",
};

/**
 * describeActivity uses these two for mentions and thread replies, in place of the icon from the
 * table.
 */
export const MENTION_ICON = AtSign;
export const REPLY_ICON = MessageSquareText;
