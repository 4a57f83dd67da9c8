import { adminHeaders, canActAsAdmin, pollWhileVisible, recordOf, requestJson, useLatest } from "@core";
import { isRecord } from "@shared/is-record";
import { useEffect, useState } from "react";
import { approvalId, type PendingApproval } from "./inbox-entries";

const PATH = "/api/admin/approvals?status=pending&limit=50";
const EVERY_MS = 30_000;
const SHORTEST_PAUSE_MS = 1000;
/** An approval often comes moments after what brought the user here. */
const SOON_MS = [1500, 5000];

const NONE: readonly PendingApproval[] = [];

function parseApprovals(answer: unknown): PendingApproval[] {
  const { approvals } = recordOf(answer);
  if (!Array.isArray(approvals)) throw new Error("No approvals");
  return approvals.filter(isRecord);
}

/** The approvals that wait for a decision. Those decided here stay in the list when the engine drops them. */
export function usePendingApprovalsPoll(enabled: boolean, decided: ReadonlySet<string>): readonly PendingApproval[] {
  const [approvals, setApprovals] = useState(NONE);
  const decidedNow = useLatest(decided);

  useEffect(() => {
    if (!enabled) return setApprovals(NONE);
    const leave = new AbortController();
    const { signal } = leave;
    let askedAt = Number.NEGATIVE_INFINITY;
    const poll = async () => {
      if (!canActAsAdmin() || performance.now() - askedAt < SHORTEST_PAUSE_MS) return;
      askedAt = performance.now();
      // A poll that fails leaves the list as it is; the next one comes soon.
      const listed = await requestJson(PATH, { headers: adminHeaders(), signal, parse: parseApprovals }).catch(
        () => null,
      );
      if (!listed || signal.aborted) return;
      const ids = new Set(listed.map(approvalId));
      setApprovals((before) => [
        ...listed,
        ...before.filter((old) => decidedNow.current.has(approvalId(old)) && !ids.has(approvalId(old))),
      ]);
    };
    const run = () => void poll();
    run();
    const timers = SOON_MS.map((ms) => setTimeout(() => document.visibilityState === "visible" && run(), ms));
    const stop = pollWhileVisible(run, EVERY_MS, document);
    window.addEventListener("focus", run, { signal });
    return () => {
      leave.abort();
      stop();
      for (const timer of timers) clearTimeout(timer);
    };
  }, [enabled]);

  return approvals;
}
