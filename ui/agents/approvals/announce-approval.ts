import { bridge, readStoredTexts, writeStoredJson } from "@core";
import type { ApprovalRecord } from "./approval-record";

/** The host shows one notice of an approval in three seconds and drops the others. */
export const APPROVAL_GAP_MS = 3500;

/** Also pages that are loaded anew know them. */
const KEY = "qor.announcedApprovals";
const MOST = 200;

let lastAt = Number.NEGATIVE_INFINITY;

export function noteAnnounced(id: string): void {
  const announced = readStoredTexts(KEY);
  if (!announced.includes(id)) writeStoredJson(KEY, [id, ...announced].slice(0, MOST));
}

/**
 * Each approval breaks through once, however many cards and windows show it. False when it is too early for this one: another
 * has only just done so.
 */
export function announceApproval({ id, toolName, description }: ApprovalRecord): boolean {
  if (!id || readStoredTexts(KEY).includes(id)) return true;
  if (performance.now() - lastAt < APPROVAL_GAP_MS) return false;
  lastAt = performance.now();
  noteAnnounced(id);
  // The card is there whatever the host makes of it.
  void bridge()
    ?.notifyApprovalGate?.({ approvalId: id, toolName, message: description })
    .catch(() => undefined);
  return true;
}
