/*
 * Holds the state of making a grant and leaves the display to the picker. Each change of the pick
 * asks for a new preview, and agreeing sends back the proposal from that preview, not the pick. If
 * the engine says the digest no longer matches, the proposal is dropped and previewed again.
 */
import { takeAnswer } from "@core";
import { useEffect, useState } from "react";
import type { Fetcher } from "../fetcher";
import { ClassGrantPicker } from "./class-grant-picker";
import type { Grant, GrantProposal } from "./grant";
import { createGrant, type GrantPick, previewGrant } from "./grants-api";

export interface ClassGrantFlowProps {
  approvalId: string;
  onGranted: (grant: Grant) => void;
  onCancel: () => void;
  send?: Fetcher;
}

/** Shows what a grant would allow, as the choice changes, and makes it when the user agrees. */
export function ClassGrantFlow({ approvalId, onGranted, onCancel, send }: ClassGrantFlowProps) {
  const [pick, setPick] = useState<GrantPick>({ maxUses: 5, expiresInMinutes: 1440 });
  const [proposal, setProposal] = useState<GrantProposal | null>(null);
  const [loading, setLoading] = useState(true);
  const [creating, setCreating] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** What was shown no longer holds; it stands until the user chooses again. */
  const [notice, setNotice] = useState<string | null>(null);
  // Raising this number reruns the preview when the pick itself has not changed.
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks again for the same pick
  useEffect(() => {
    // The former proposal is kept while loading, so the picker can show it as stale instead of
    // going blank.
    setLoading(true);
    setError(null);
    // What takeAnswer returns becomes the effect's cleanup, run before the next preview and on
    // unmount.
    return takeAnswer(previewGrant(approvalId, pick, send), (result) => {
      setLoading(false);
      setProposal(result.kind === "ok" ? result.data : null);
      if (result.kind === "refused") setError(result.message);
      else if (result.kind !== "ok") setError("Grants are unavailable right now.");
    });
  }, [approvalId, pick, attempt, send]);

  const confirm = async () => {
    if (!proposal) return;
    setCreating(true);
    setError(null);
    const result = await createGrant(proposal, send);
    setCreating(false);
    if (result.kind === "ok") onGranted(result.data);
    else if (result.kind === "refused" && result.code === "consent_digest_mismatch") {
      // The message goes into the notice because the new preview clears the error at its start;
      // without that, the reason would vanish at once.
      setProposal(null);
      setNotice(result.message);
      setAttempt(attempt + 1);
    } else setError(result.kind === "refused" ? result.message : "Could not create the grant. Try again.");
  };

  return (
    <ClassGrantPicker
      approvalId={approvalId}
      pick={pick}
      proposal={proposal}
      loading={loading}
      creating={creating}
      error={error ?? notice}
      onPick={(next) => {
        setNotice(null);
        setPick(next);
      }}
      onConfirm={confirm}
      onCancel={onCancel}
    />
  );
}
