import { canActAsAdmin, takeAnswer, useLatest } from "@core";
import { useEffect, useState } from "react";
import { ClassGrantFlow, grantsAvailable, isClassGrantCandidate } from "../grants";
import { announceApproval } from "./announce-approval";
import { type ApprovalAction, ApprovalCard, type ApprovalCardProps } from "./approval-card";
import type { ApprovalRecord, DecisionScope } from "./approval-record";
import { type ApprovalRequiredResult, approvalRecordFromProps, stableJson } from "./parse-approval-record";
import { sendApprovalDecision } from "./send-decision";
import { applyApprovalDecision, mergeApprovalRecord } from "./settle-approval";

interface ContainerOptions {
  /** False where the approval was announced before. */
  notify?: boolean;
  /** Gets the record once it is decided. */
  onResolved?: (record: ApprovalRecord) => void;
}

/** Either a record, or what a tool result says of the approval that it waits for. */
export type ApprovalContainerProps = ContainerOptions &
  ((Partial<ApprovalRequiredResult> & { record: ApprovalRecord }) | (ApprovalRequiredResult & { record?: undefined }));

/** An approval wherever it is shown in a conversation or a list, with everything that deciding it takes. */
export function ApprovalContainer(props: ApprovalContainerProps) {
  const { notify, onResolved } = props;
  const record = useUnchanged(props.record ?? approvalRecordFromProps(props));
  // Another approval in this place starts afresh: nobody may decide on a call that they do not see.
  return (
    <HeldApproval key={record.id || record.idempotencyKey} given={record} notify={notify} onResolved={onResolved} />
  );
}

/** The same record for as long as it says the same: callers may build it anew each time that they are drawn. */
function useUnchanged(record: ApprovalRecord): ApprovalRecord {
  const [kept, setKept] = useState(record);
  if (kept === record || stableJson(kept) === stableJson(record)) return kept;
  setKept(record);
  return record;
}

type Attempt = Pick<ApprovalCardProps, "acting" | "error" | "resolvedElsewhere" | "invalidated" | "paused">;

function HeldApproval({ given, notify = true, onResolved }: ContainerOptions & { given: ApprovalRecord }) {
  const [held, setHeld] = useState(given);
  const [seen, setSeen] = useState(given);
  const [attempt, setAttempt] = useState<Attempt>({});
  const [pickerOpen, setPickerOpen] = useState(false);
  const grantsOffered = useGrantsOffered(held);

  /** One approval may come with two keys, depending on who reads it. */
  const merge = (fresh: ApprovalRecord) =>
    setHeld((known) => mergeApprovalRecord(known, { ...fresh, idempotencyKey: known.idempotencyKey }));
  if (seen !== given) {
    setSeen(given);
    merge(given);
  }

  const resolved = useLatest(onResolved);
  useEffect(() => {
    if (held.status !== "pending") resolved.current?.(held);
  }, [held]);
  useEffect(() => {
    if (notify) announceApproval(held);
  }, [notify, held]);

  const decide = async (action: ApprovalAction, scope?: DecisionScope) => {
    setAttempt(({ invalidated }) => ({ invalidated, acting: { action, scope } }));
    const outcome = await sendApprovalDecision(held.id, action, scope);
    if (outcome.kind === "decided") setHeld((known) => applyApprovalDecision(known, outcome.decision).next);
    if ("fresh" in outcome && outcome.fresh) merge(outcome.fresh);
    setAttempt(({ invalidated }) => ({
      invalidated: invalidated || outcome.kind === "invalidated",
      paused: outcome.kind === "paused",
      resolvedElsewhere: outcome.kind === "elsewhere",
      error: outcome.kind === "failed" ? outcome.message : null,
    }));
  };

  return (
    <ApprovalCard
      record={held}
      canAct={canActAsAdmin()}
      compact
      {...attempt}
      onDecision={decide}
      onAllowKind={grantsOffered ? () => setPickerOpen(!pickerOpen) : undefined}
      allowKindOpen={pickerOpen}
    >
      {pickerOpen && grantsOffered && (
        <ClassGrantFlow
          approvalId={held.id}
          onCancel={() => setPickerOpen(false)}
          onGranted={() => {
            setPickerOpen(false);
            void decide("approve");
          }}
        />
      )}
    </ApprovalCard>
  );
}

function useGrantsOffered(record: ApprovalRecord): boolean {
  const [available, setAvailable] = useState(false);
  const isCandidate = canActAsAdmin() && isClassGrantCandidate(record);
  useEffect(() => {
    if (isCandidate) return takeAnswer(grantsAvailable(), setAvailable);
  }, [isCandidate]);
  return available && isCandidate;
}
