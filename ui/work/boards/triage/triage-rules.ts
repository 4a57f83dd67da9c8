import { parseEngineTime } from "@core";
import { type CrewlineTriageItem, TASK_PRIORITIES, type TriageAction, type TriageSuggestions } from "../../../crewline";

/** What can be done with an item. */
export type TriageStep = TriageAction["action"];

export interface TriageActionRecord {
  title: string;
  submit: string;
  /** What the item becomes at once. */
  status: string;
}

export const TRIAGE_ACTIONS: Readonly<Record<TriageStep, TriageActionRecord>> = {
  accept: { title: "Accept → create task", submit: "Accept", status: "accepted" },
  decline: { title: "Decline item", submit: "Decline", status: "declined" },
  duplicate: { title: "Mark as duplicate", submit: "Mark duplicate", status: "duplicate" },
  snooze: { title: "Snooze item", submit: "Snooze", status: "snoozed" },
};

export const PRIORITY_CHOICES = TASK_PRIORITIES.map((value) => ({ value, label: value }));

/** In hours. */
export const SNOOZE_CHOICES = [
  { value: "1", label: "1 hour" },
  { value: "4", label: "4 hours" },
  { value: "8", label: "8 hours" },
  { value: "24", label: "1 day" },
  { value: "48", label: "2 days" },
  { value: "72", label: "3 days" },
  { value: "168", label: "1 week" },
];

const PROCESSED = ["accepted", "declined", "duplicate"];

export const TRIAGE_TABS = [
  { value: "pending", label: "Pending", holds: ({ status }: CrewlineTriageItem) => status === "pending" },
  { value: "snoozed", label: "Snoozed", holds: ({ status }: CrewlineTriageItem) => status === "snoozed" },
  { value: "processed", label: "Processed", holds: ({ status }: CrewlineTriageItem) => PROCESSED.includes(status) },
  { value: "all", label: "All", holds: () => true },
] as const;

export type TriageTab = (typeof TRIAGE_TABS)[number]["value"];

const HOUR_MS = 3_600_000;
const MINUTE_MS = 60_000;

/** How long a snoozed item still sleeps. */
export function snoozeLeftLabel(until: string | null | undefined, now = new Date()): string | null {
  const end = parseEngineTime(until);
  if (end === null) return null;
  const left = end - now.getTime();
  if (left <= 0) return "snooze elapsed";
  const hours = Math.round(left / HOUR_MS);
  if (hours >= 24) return `${Math.round(hours / 24)}d left`;
  return hours >= 1 ? `${hours}h left` : `${Math.max(1, Math.round(left / MINUTE_MS))}m left`;
}

/** Labels as they are typed. */
export const labelsOf = (text: string): string[] =>
  text
    .split(",")
    .map((label) => label.trim())
    .filter(Boolean);

/** The field with one more label, each once. */
export const withLabel = (text: string, label: string): string => [...new Set([...labelsOf(text), label])].join(", ");

const percentOf = (share: unknown) => (typeof share === "number" ? `${Math.round(share * 100)}%` : "");

/** What the service suggests, and how sure it is where it says so. */
export const withSureness = (text: string, share: unknown): string =>
  [text, percentOf(share)].filter(Boolean).join(" · ");

export function assigneeHint(agent: TriageSuggestions["suggestedAssignee"]): string | undefined {
  const percent = percentOf(agent?.confidence);
  return agent && `AI suggests ${agent.agentName || agent.agentId}${percent && ` (${percent})`}`;
}

export interface TriageFields {
  assignee: string;
  priority: string;
  labels: string;
  reason: string;
  duplicateOf: string;
  hours: string;
  note: string;
}

/** What is sent; undefined is left out on the way. */
export function triageAnswer(action: TriageStep, fields: TriageFields, processedBy: string): TriageAction {
  const { assignee, priority, labels, reason, duplicateOf, hours, note } = fields;
  const additionalLabels = labelsOf(labels);
  switch (action) {
    case "accept":
      return {
        ...{ action, processedBy, assignToAgentId: assignee || undefined, priority: priority || undefined },
        additionalLabels: additionalLabels.length ? additionalLabels : undefined,
      };
    case "decline":
      return { action, processedBy, declineReason: reason.trim() || undefined };
    case "duplicate":
      return { action, processedBy, duplicateOfTaskId: duplicateOf.trim() };
    case "snooze":
      return { action, processedBy, snoozeDuration: Number(hours), snoozeReason: note.trim() || undefined };
  }
}
