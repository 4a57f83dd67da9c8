/*
 * Merges approvals and activity records into one kind of entry and splits them into what needs the
 * user and the rest. inboxGroups gives both sources a common id, time and needsYou flag, which is
 * what lets one sort order serve them all. activityHandoffDraft turns a single entry into the
 * start of a chat message.
 */
import { buildSafeChatPrompt } from "@core";
import type { ActivityRecord } from "./activity-record";

/** An approval as the engine lists it, with at least its id. */
export type PendingApproval = Readonly<Record<string, unknown>>;

interface EntryBase {
  /**
   * Prefixed with the kind, so approval 7 and activity 7 become "approval:7" and "activity:7" and
   * cannot clash.
   */
  id: string;
  /** The time by which entries are ordered. */
  at: string;
  needsYou: boolean;
}

export type InboxEntry =
  | (EntryBase & { kind: "approval"; approval: PendingApproval })
  | (EntryBase & { kind: "activity"; act: ActivityRecord; mention: boolean });

/**
 * The number 7 and the string "7" give the same id. Anything else gives an empty string, and
 * inboxGroups drops that approval.
 */
export const approvalId = ({ id }: PendingApproval): string =>
  typeof id === "string" || typeof id === "number" ? String(id) : "";

interface InboxContents {
  approvals: readonly PendingApproval[];
  activities: readonly ActivityRecord[];
  /**
   * Holds ids in the form that approvalId returns; an approval in it no longer needs the user,
   * even while its status is still "pending".
   */
  decided: ReadonlySet<string>;
  isMention: (record: ActivityRecord) => boolean;
  /** When the user was here before. */
  watermark: string | null;
}

/**
 * Times are compared as text, which gives the right order as long as they share one sortable
 * format. An approval without a creation time has an empty string and comes last.
 */
const latestFirst = (one: InboxEntry, other: InboxEntry) => (one.at < other.at ? 1 : one.at > other.at ? -1 : 0);

/** What waits for the user, and all the rest, each with the latest first. */
export function inboxGroups({ approvals, activities, decided, isMention, watermark }: InboxContents) {
  const waiting = approvals.flatMap((approval): InboxEntry[] => {
    const id = approvalId(approval);
    if (!id) return [];
    const { created_at, status } = approval;
    const at = typeof created_at === "string" ? created_at : "";
    return [
      { kind: "approval", id: `approval:${id}`, at, approval, needsYou: status === "pending" && !decided.has(id) },
    ];
  });
  const happened = activities.map((act): InboxEntry => {
    const mention = isMention(act);
    // A mention needs the user only if it is later than the last visit; one at exactly the
    // watermark does not, and without a watermark none does.
    const needsYou = mention && watermark !== null && act.createdAt > watermark;
    return { kind: "activity", id: `activity:${act.id}`, at: act.createdAt, act, mention, needsYou };
  });
  const entries = [...waiting, ...happened];
  // filter makes new arrays, so sorting in place leaves the inputs alone. At equal times approvals
  // stay ahead of activities.
  return {
    needsYou: entries.filter(({ needsYou }) => needsYou).sort(latestFirst),
    rest: entries.filter(({ needsYou }) => !needsYou).sort(latestFirst),
  };
}

/** A question about an entry, which the user finishes. */
export function activityHandoffDraft(entry: InboxEntry): string {
  // The names "message" and "summary" are repeated in caps below, so they must be renamed
  // together. The fallbacks apply to null and undefined, not to empty text.
  const fields =
    entry.kind === "approval"
      ? ([
          ["approval", entry.approval["tool_name"] ?? "tool"],
          ["agent", entry.approval["agent_name"] ?? "unknown"],
          ["message", entry.approval["message"] ?? ""],
        ] as const)
      : ([
          ["from", entry.act.actorName],
          ["where", entry.act.channelName],
          ["summary", entry.act.summary],
        ] as const);
  return buildSafeChatPrompt({
    question: "I am looking at an item in my Activity feed.",
    blocks: [{ label: "Activity item copied from the app", fields, max: 60, caps: { message: 160, summary: 160 } }],
    trailer: "My question: ",
  });
}
