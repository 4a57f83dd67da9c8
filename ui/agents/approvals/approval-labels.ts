/*
 * Turns the codes and times of an approval into the words, icons and tones that its card shows.
 * Fixed tables cover statuses, decision scopes and risk labels, and lookups by free text fall back
 * to a default where a code is unknown. The expiry and call texts are worked out from their
 * arguments alone, so the caller supplies the current time.
 */
import type { Tone } from "@core";
import { parseEngineTime } from "@core";
import { Ban, CircleCheck, CircleX, Clock, type LucideIcon, TimerOff } from "lucide-react";
import { asFields, isText } from "../wire-values";
import type { ApprovalStatus, DecisionScope } from "./approval-record";

export interface ApprovalStatusStyle {
  label: string;
  icon: LucideIcon;
  /** Absent for what no longer matters. */
  tone?: Tone;
}

export const APPROVAL_STATUS_STYLES: Record<ApprovalStatus, ApprovalStatusStyle> = {
  pending: { label: "Pending", icon: Clock, tone: "attention" },
  approved: { label: "Approved", icon: CircleCheck, tone: "ok" },
  rejected: { label: "Denied", icon: CircleX, tone: "danger" },
  expired: { label: "Expired", icon: TimerOff },
  cancelled: { label: "Cancelled", icon: Ban },
};

/**
 * A map finds only the listed statuses, whereas indexing a plain object with free text could also
 * hit inherited names such as "constructor".
 */
const STATUS_STYLES = new Map<string, ApprovalStatusStyle>(Object.entries(APPROVAL_STATUS_STYLES));

/**
 * An unknown status looks like a pending one. This affects the display only.
 */
export const approvalStatusStyle = (status: string): ApprovalStatusStyle =>
  STATUS_STYLES.get(status) ?? APPROVAL_STATUS_STYLES.pending;

const DECISION_SCOPE_LABELS: Record<DecisionScope, string> = {
  once: "Allow once",
  always_tool: "Always allow tool",
  always_command: "Always allow command",
  always_task: "Allow for this task",
};

export const decisionScopeLabel = (scope: DecisionScope): string => DECISION_SCOPE_LABELS[scope];

export interface ScopeLabelStyle {
  label: string;
  tone?: Tone;
}

/** How risky a tool's configuration says that it is. */
export const APPROVAL_SCOPE_LABELS: ReadonlyMap<string, ScopeLabelStyle> = new Map([
  ["read-only", { label: "read-only" }],
  ["write", { label: "write", tone: "attention" }],
  ["destructive", { label: "destructive", tone: "danger" }],
  ["external", { label: "external", tone: "attention" }],
]);

export const SCOPE_LABEL_HINT =
  "Best-effort label from the tool config — not a safety guarantee. Review the call before approving.";

/**
 * A missing label and an unlisted one both read "unknown scope", without a tone.
 */
export const scopeLabelStyle = (label: string | null | undefined): ScopeLabelStyle =>
  APPROVAL_SCOPE_LABELS.get(label ?? "") ?? { label: "unknown scope" };

export const CONTROL_REAPPROVAL_BADGE_TEXT = "Needs your approval again after hand-back";

/** Null without a time. */
export function approvalExpiryText(
  expiresAt: string | null | undefined,
  nowMs: number,
): { expired: boolean; label: string } | null {
  const expiry = parseEngineTime(expiresAt);
  if (expiry === null) return null;
  // Zero time left already counts as expired. Minutes round up, so 61 seconds reads "2 min" and a
  // live approval never reads "0 min". From 120 minutes on hours are rounded to the nearest, so
  // 150 minutes reads "3 h", and from 48 hours on the text gives days.
  const left = expiry - nowMs;
  if (left <= 0) return { expired: true, label: "Expired: the agent has to ask again." };
  const minutes = Math.ceil(left / 60_000);
  const hours = Math.round(minutes / 60);
  const rest = minutes < 120 ? `${minutes} min` : hours < 48 ? `${hours} h` : `${Math.round(hours / 24)} days`;
  return { expired: false, label: `Expires in ${rest}` };
}

/** The request or query that the call comes down to, where it is one. */
export function resolvedCallText(resolvedCall: unknown): string | null {
  const call = asFields(resolvedCall);
  const textOf = (value: unknown) => (isText(value) ? value : "");
  // The trim removes the gap left by a missing method or endpoint, and null results if both are
  // missing. An SQL call keeps its prefix even without a verb.
  if (call?.kind === "http") return `${textOf(call.method)} ${textOf(call.endpoint_template)}`.trim() || null;
  if (call?.kind === "sql") return `SQL: ${textOf(call.verb)}`.trim();
  return null;
}
