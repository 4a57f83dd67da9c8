import { bridge } from "@core";
import type { ApprovalRecord } from "./approval-record";

/** Each approval breaks through once, however many cards show it. */
const notifiedApprovalKeys = new Set<string>();

export function announceApproval({ id, idempotencyKey, toolName, description }: ApprovalRecord): void {
  if (notifiedApprovalKeys.has(idempotencyKey)) return;
  notifiedApprovalKeys.add(idempotencyKey);
  // The card is there whatever the host makes of it.
  void bridge()
    ?.notifyApprovalGate?.({ approvalId: id, toolName, message: description })
    .catch(() => undefined);
}
