/*
 * Moves approval records from pending to a final status, by a decision made here, by news from the
 * engine, or by the end of their session. The functions return new objects and leave their input
 * as it was; where nothing changes they return the input itself, so callers can compare by
 * reference.
 */
import type { ApprovalDecision, ApprovalRecord } from "./approval-record";

/** A decision is final: a record that has one comes back as it is. */
export function applyApprovalDecision(
  record: ApprovalRecord,
  decision: ApprovalDecision,
): { next: ApprovalRecord; changed: boolean } {
  if (record.status !== "pending") return { next: record, changed: false };
  const { status, decidedScope, autoResolved, result } = decision;
  // Who, when and note keep their old values if the decision lacks them, whereas scope,
  // `autoResolved` and result are replaced even by undefined.
  return {
    next: {
      ...record,
      status,
      decidedBy: decision.decidedBy ?? record.decidedBy,
      decidedAt: decision.decidedAt ?? record.decidedAt,
      note: decision.note ?? record.note,
      decidedScope,
      autoResolved,
      result,
    },
    changed: true,
  };
}

/**
 * Null stays in and overwrites on a merge; only undefined means "not known here".
 */
const carried = (record: ApprovalRecord): Partial<ApprovalRecord> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined));

/** Takes over what the engine says now, unless this surface already knows the decision. */
export function mergeApprovalRecord(local: ApprovalRecord, fresh: ApprovalRecord): ApprovalRecord {
  if (local.idempotencyKey !== fresh.idempotencyKey) return local;
  if (local.status !== "pending") return { ...fresh, ...carried(local) };
  // Fresh values win except for the visibility, because the engine's list says "inbox" by default
  // and would move an inline card.
  const merged = { ...local, ...carried(fresh), visibility: local.visibility };
  if (fresh.status === "pending" && fresh.decisionScopes.length === 0) merged.decisionScopes = local.decisionScopes;
  return merged;
}

/** The same map when nothing of the session was pending. */
export function cancelSessionApprovals(
  records: ReadonlyMap<string, ApprovalRecord>,
  sessionId: string,
): { next: ReadonlyMap<string, ApprovalRecord>; cancelledKeys: string[] } {
  const cancelledKeys = [...records]
    .filter(([, record]) => record.status === "pending" && record.sessionId === sessionId)
    .map(([key]) => key);
  if (cancelledKeys.length === 0) return { next: records, cancelledKeys };
  const next = new Map(records);
  for (const key of cancelledKeys) {
    // Looked up by the map's own key, which need not equal the record's idempotency key.
    const record = next.get(key);
    if (record) next.set(key, applyApprovalDecision(record, { status: "cancelled" }).next);
  }
  return { next, cancelledKeys };
}
