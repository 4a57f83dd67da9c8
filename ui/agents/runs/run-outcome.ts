/*
 * Words a parsed run for its screens: outcome, plan progress, reason for ending, and size of an
 * artifact. These are separate pure functions. The outcome is the involved one, since a completed
 * run is judged further by its done-check, while other statuses are looked up in a table. Codes
 * the tables lack are still shown in some readable form.
 */
import type { RunRecord } from "./run-record";

export type RunOutcomeTone = "running" | "verified" | "done" | "claimed" | "blocked" | "failed";

export interface RunOutcome {
  tone: RunOutcomeTone;
  label: string;
}

/**
 * "completed" is left out on purpose: its wording depends on the done-check.
 */
const OUTCOMES: Record<string, RunOutcome> = {
  running: { tone: "running", label: "Running" },
  waiting: { tone: "running", label: "Waiting for input or approval" },
  awaiting_input: { tone: "running", label: "Waiting for input or approval" },
  failed: { tone: "failed", label: "Failed" },
  timeout: { tone: "failed", label: "Timed out" },
  canceled: { tone: "failed", label: "Canceled" },
  handoff: { tone: "done", label: "Handed off to another agent or a person" },
};

/** What a run's screens say first. */
export function runOutcomeLabel({ status, doneCheck, criteria }: RunRecord): RunOutcome {
  if (status !== "completed") {
    // Object.hasOwn keeps a status such as "constructor" from finding what every object inherits.
    return (Object.hasOwn(OUTCOMES, status) && OUTCOMES[status]) || { tone: "done", label: `Status: ${status}` };
  }
  if (doneCheck?.verdict === "pass") return { tone: "verified", label: "Verified: every acceptance criterion is met" };
  if (doneCheck?.verdict === "would_block") {
    const { unmet, pending } = doneCheck.summary ?? { unmet: 0, pending: 0 };
    // 2 unmet and 1 pending give 3. A sum of 0, as without a summary, reads "some".
    const count = unmet + pending || "some";
    // The same verdict reads as blocked when the check is enforced, and as the agent's unproven
    // claim when it is not.
    return doneCheck.enforced
      ? { tone: "blocked", label: `Not done: ${count} acceptance criteria not met` }
      : { tone: "claimed", label: `The agent reported done, but ${count} criteria are not met` };
  }
  return { tone: "done", label: criteria.length ? "Completed" : "Completed (no acceptance criteria to check)" };
}

/** "5/7 steps"; null without a plan. */
export function runPlanProgress({ plan, status, currentStep }: RunRecord): string | null {
  if (!plan.length) return null;
  const current = currentStep?.step_number ?? 0;
  // Steps' own statuses are trusted only if each step has one. Otherwise a completed run counts
  // the whole plan, and another run counts the steps numbered below the current one: at step 4 of
  // steps 1 to 7 that is "3/7 steps". Without a current step it is 0.
  const done = plan.every((step) => step.status !== null)
    ? plan.filter((step) => step.status === "done").length
    : status === "completed"
      ? plan.length
      : plan.filter((step) => step.stepNumber < current).length;
  return `${done}/${plan.length} steps`;
}

const END_REASONS: Record<string, string> = {
  client_aborted: "Stopped by the user",
  user_cancelled: "Stopped by the user",
  cancelled: "Stopped by the user",
  canceled: "Stopped by the user",
  interrupted: "Interrupted",
  timeout: "Timed out",
};

export function runEndReasonLabel(endReason: string | null): string | null {
  if (!endReason) return null;
  if (Object.hasOwn(END_REASONS, endReason)) return END_REASONS[endReason] ?? null;
  // A reason not in the table is made readable: "max_steps" becomes "Max steps".
  const words = endReason.replaceAll("_", " ");
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** "640 B", "1.5 KB", "2 MB". */
export function formatRunArtifactSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  // One decimal at most, and String leaves off a zero: 1536 bytes give "1.5 KB", 2097152 give "2
  // MB".
  const rounded = (size: number) => String(Math.round(size * 10) / 10);
  return kilobytes < 1024 ? `${rounded(kilobytes)} KB` : `${rounded(kilobytes / 1024)} MB`;
}
