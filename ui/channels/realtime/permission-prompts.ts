/*
 * Keeps tool-permission requests in the channel's store and brings each to one end: a decision, a
 * cancellation or a timeout. `ask` writes a pending prompt, parks its agent under the same key
 * and, where this client is to answer, starts a timer. The other ways out meet in `settle`, which
 * changes a prompt only while it is pending. Nothing here removes an ended prompt, so a repeated
 * request is ignored while its entry is there.
 */
import type { StoreApi } from "zustand/vanilla";
import {
  applyApprovalDecision,
  approvalRecordFromPermissionRequest,
  clearChannelParks,
  setParkedApproval,
} from "../../agents";
import type { LiveFrameOf } from "./channel-frames";
import { type ChannelSocketState, type PendingClaudePermission, withEntry } from "./channel-socket-state";
import { createTimers } from "./timers";

export const PERMISSION_TIMEOUT_MS = 300_000;
export const PERMISSION_TIMEOUT_BEHAVIOR = "deny";

export type PermissionRequest = Omit<LiveFrameOf<"claude_permission_request">, "type">;

type CancelReason = "turn_ended" | "stopped" | "engine";

export interface PermissionPrompts {
  /** `waitedMs`: for how long it has been open already. */
  ask(request: PermissionRequest, waitedMs?: number): void;
  resolve(frame: LiveFrameOf<"claude_permission_resolved">): void;
  cancel(requestId: unknown): void;
  /** With the prompts that name no agent. */
  cancelOfAgent(agentSlug: string, reason: CancelReason): void;
  cancelOfSession(sessionId: string): void;
  clear(): void;
}

/**
 * Encoding keeps ids of different types apart: the number 1 gives `1`, the string gives `"1"` with
 * its quotes. `JSON.stringify` returns undefined for undefined, hence the fallback.
 */
export const permissionKey = (requestId: unknown): string => JSON.stringify(requestId) ?? String(requestId);

/**
 * Coding agents' questions whether they may use a tool. Without an answer in time, the answer is no: the client of who set
 * the agent to work says so, and the others only look on.
 */
export function createPermissionPrompts(
  slug: string,
  { getState, setState }: StoreApi<ChannelSocketState>,
  isUser: (id: string) => boolean,
  answer: (requestId: unknown, behavior: typeof PERMISSION_TIMEOUT_BEHAVIOR) => void,
): PermissionPrompts {
  const timers = createTimers();

  const put = (key: string, prompt: PendingClaudePermission) =>
    setState(({ pendingPermissions }) => ({ pendingPermissions: withEntry(pendingPermissions, key, prompt) }));
  // The timer and the park end even when no prompt is found. The status check lets the first end
  // stand: a late decision can't overwrite a cancellation.
  const settle = (key: string, change: (prompt: PendingClaudePermission) => PendingClaudePermission) => {
    timers.cancel(key);
    setParkedApproval(slug, key, false);
    const prompt = getState().pendingPermissions.get(key);
    if (prompt?.status === "pending") put(key, change(prompt));
  };
  const cancel = (key: string, cancelReason?: CancelReason) =>
    settle(key, (prompt) => ({ ...prompt, status: "cancelled", ...(cancelReason && { cancelReason }) }));
  const cancelWhere = (concerns: (prompt: PendingClaudePermission) => boolean, reason?: CancelReason) => {
    for (const [key, prompt] of getState().pendingPermissions) {
      if (prompt.status === "pending" && concerns(prompt)) cancel(key, reason);
    }
  };

  return {
    ask({ requestId, agentSlug, toolName = "", description, sessionId, session_id, startedBy }, waitedMs = 0) {
      const key = permissionKey(requestId);
      if (getState().pendingPermissions.has(key)) return;
      // A prompt open for 100,000 ms already has 200,000 left; one past the limit gets 0 and is
      // denied as soon as the timer can fire.
      const leftMs = Math.max(0, PERMISSION_TIMEOUT_MS - waitedMs);
      const prompt: PendingClaudePermission = {
        ...approvalRecordFromPermissionRequest({
          rawRequestId: requestId,
          agentSlug,
          toolName,
          description,
          sessionId: sessionId ?? session_id ?? null,
        }),
        expiresAt: new Date(Date.now() + leftMs).toISOString(),
        ...((startedBy === null || typeof startedBy === "string") && { startedBy }),
      };
      put(key, prompt);
      setParkedApproval(slug, key, true, agentSlug);
      // A prompt without `startedBy` gets a timer here too. If somebody else started the agent,
      // none runs, and the prompt stays pending until `resolve` or a cancel.
      if (prompt.startedBy !== undefined && !isUser(prompt.startedBy ?? "")) return;
      timers.start(key, leftMs, () => {
        // The answer goes out first; a `resolve` that follows finds the prompt no longer pending.
        answer(requestId, PERMISSION_TIMEOUT_BEHAVIOR);
        settle(key, (asked) => applyApprovalDecision(asked, { status: "rejected", autoResolved: true }).next);
      });
    },
    resolve({ requestId, behavior, resolvedBy }) {
      // Any behavior other than "allow" counts as a rejection.
      const decision =
        behavior === "allow"
          ? ({ status: "approved", decidedScope: "once", decidedBy: resolvedBy } as const)
          : ({ status: "rejected", decidedBy: resolvedBy } as const);
      settle(permissionKey(requestId), (prompt) => applyApprovalDecision(prompt, decision).next);
    },
    cancel: (requestId) => cancel(permissionKey(requestId), "engine"),
    cancelOfAgent: (agentSlug, reason) =>
      cancelWhere((prompt) => !prompt.agentSlug || prompt.agentSlug === agentSlug, reason),
    cancelOfSession: (sessionId) => cancelWhere((prompt) => prompt.sessionId === sessionId),
    // Prompts in the store keep their status; only timers and parks end.
    clear() {
      timers.clear();
      clearChannelParks(slug);
    },
  };
}
