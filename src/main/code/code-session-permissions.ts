import type { CodeAnswer } from "../../shared/bridge";
import type { UnknownRecord } from "../../shared/is-record";
import { log } from "../egress/log";
import { type PermissionOutcome, type SessionNews, shortToolName } from "./code-session-events";
import { type DenyReason, decide, deny, type PolicyContext, type Verdict } from "./code-session-policy";
import { refuse } from "./code-workspace-desk";

/** Claude Code's question before each tool call. Whatever happens to it, it is answered once, and without a yes it is a no. */

export type PermissionResult =
  { behavior: "allow"; updatedInput: UnknownRecord } | { behavior: "deny"; message: string };

interface PendingRequest {
  settle(outcome: PermissionOutcome, result: PermissionResult): void;
  input: UnknownRecord;
  recheck(): Promise<DenyReason | null>;
}

interface BrokerDesk extends PolicyContext {
  hasEnded(): boolean;
  /** False when the folder has been moved, replaced or unmounted: a tool would make a new one in its place. */
  hasFolder(): Promise<boolean>;
  /** False when the news could not be handed to the page. */
  tell(news: SessionNews): boolean;
  randomId(): string;
  timeoutMs: number;
}

const no = (message: string): PermissionResult => ({ behavior: "deny", message });
const NO_POLICY: Verdict = {
  action: "deny",
  reason: "policy-error",
  message: "Denied: the host policy could not evaluate this request.",
};

export function createBroker(desk: BrokerDesk) {
  const pending = new Map<string, PendingRequest>();
  const hasEnded = no("The code session has ended.");

  async function judge(tool: string, input: UnknownRecord): Promise<Verdict> {
    if (!(await desk.hasFolder())) return deny("not-found");
    const verdict = await decide(tool, input, desk);
    if (verdict.action !== "ask") return verdict;
    return { ...verdict, recheck: async () => ((await desk.hasFolder()) ? verdict.recheck() : "not-found") };
  }

  async function canUseTool(
    tool: string,
    input: UnknownRecord,
    options: { toolUseID?: unknown; signal?: AbortSignal } = {},
  ): Promise<PermissionResult> {
    if (desk.hasEnded()) return hasEnded;
    const verdict = await judge(tool, input).catch(() => NO_POLICY);
    if (desk.hasEnded()) return hasEnded;
    const about = {
      tool: shortToolName(tool),
      toolUseId: typeof options.toolUseID === "string" ? options.toolUseID : null,
    };
    if (verdict.action === "deny") {
      log.warn(`[code-session] auto-denied ${String(tool).slice(0, 40)}: ${verdict.reason}`);
      desk.tell({ type: "permission-auto-denied", ...about, reason: verdict.reason });
      return no(verdict.message);
    }
    if (verdict.action === "allow") {
      desk.tell({ type: "tool-auto-allowed", ...about });
      return { behavior: "allow", updatedInput: input };
    }
    const { kind, payload, recheck } = verdict;
    return ask({ kind, payload, ...about }, { input, recheck }, options.signal);
  }

  function ask(
    card: Omit<Extract<SessionNews, { type: "permission-request" }>, "type" | "requestId" | "expiresAt">,
    request: Omit<PendingRequest, "settle">,
    signal: AbortSignal | undefined,
  ): Promise<PermissionResult> {
    const requestId = desk.randomId();
    const expiresAt = Date.now() + desk.timeoutMs;
    return new Promise((resolve) => {
      const cancel = () => settle("cancelled", no("The request was cancelled."));
      const expire = () => settle("timeout", no("Approval timed out; the request was denied."));
      const timer = setTimeout(expire, desk.timeoutMs).unref();
      function settle(outcome: PermissionOutcome, result: PermissionResult) {
        if (!pending.delete(requestId)) return;
        clearTimeout(timer);
        signal?.removeEventListener("abort", cancel);
        desk.tell({ type: "permission-resolved", requestId, outcome });
        resolve(result);
      }
      pending.set(requestId, { ...request, settle });
      signal?.addEventListener("abort", cancel, { once: true });
      if (signal?.aborted) return cancel();
      if (!desk.tell({ type: "permission-request", requestId, ...card, expiresAt }))
        settle("denied", no("The approval could not be shown; the request was denied."));
    });
  }

  /** The user's word. What is run is the input as Claude Code gave it, never anything from a page. */
  async function answer(
    requestId: string,
    decision: "allow" | "deny",
  ): Promise<CodeAnswer<{ outcome?: "auto-denied" }>> {
    const request = pending.get(requestId);
    if (!request) return refuse("unknown-request");
    if (decision === "deny") {
      request.settle("denied", no("Denied by the operator."));
      return { ok: true };
    }
    const reason = await request.recheck().catch(() => "policy-error");
    // It was cancelled or ran out of time meanwhile: a yes must not read as taken.
    if (!pending.has(requestId)) return refuse("unknown-request");
    if (reason) {
      request.settle("auto-denied", no(`Denied: the target changed (${reason}).`));
      return { ok: true, outcome: "auto-denied" };
    }
    request.settle("allowed", { behavior: "allow", updatedInput: request.input });
    return { ok: true };
  }

  const cancelAll = (message: string) => {
    for (const { settle } of [...pending.values()]) settle("cancelled", no(message));
  };

  return { canUseTool, answer, cancelAll };
}

export type Broker = ReturnType<typeof createBroker>;
