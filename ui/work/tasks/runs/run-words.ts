/*
 * Holds the words, tones and small rules by which runs and their steps are shown, so that the
 * list, the workspace and the rows agree. Everything here is a constant table or a function of its
 * arguments alone.
 */
import type { Tone } from "@core";
import { type CrewlineRunEvidence, type CrewlineRunStep, UNKNOWN_LABEL } from "../../../crewline";

const RUNTIMES: ReadonlyMap<string, string> = new Map([
  ["claude-code", "Claude Code"],
  ["codex", "Codex"],
  ["grok", "Grok"],
  ["qwen", "Qwen"],
  ["opencode", "OpenCode"],
  ["pi", "Pi"],
  ["external", "External"],
]);

export function codingRuntimeLabel(runtime: string | null | undefined): string {
  if (!runtime) return UNKNOWN_LABEL;
  // The suffix tells how a runtime is run and is cut off before the lookup: "codex-repo-remote"
  // becomes "Codex (remote)" and "codex-repo" just "Codex". A stem that is not in the table is
  // shown as it stands.
  const stem = runtime.replace(/-repo(-remote)?$/, "");
  return `${RUNTIMES.get(stem) ?? stem}${runtime.endsWith("-repo-remote") ? " (remote)" : ""}`;
}

export const RUN_STEP_STATUS_LABELS: Readonly<Record<CrewlineRunStep["status"], string>> = {
  pending: "Pending",
  running: "Running",
  success: "Success",
  failed: "Failed",
  error: "Error",
  timeout: "Timed out",
  skipped: "Skipped",
  unknown: UNKNOWN_LABEL,
};

export type RunStepTone = "success" | "failure" | "active" | "neutral";

/**
 * A timeout counts as a failure. Skipped and all statuses not named here are neutral.
 */
export function runStepTone(status: string): RunStepTone {
  if (status === "success") return "success";
  if (status === "failed" || status === "error" || status === "timeout") return "failure";
  return status === "running" || status === "pending" ? "active" : "neutral";
}

/** As classes of the look. */
export const STEP_TONE_CLASSES: Readonly<Record<RunStepTone, string>> = {
  success: "tone-ok",
  failure: "tone-danger",
  active: "tone-working",
  neutral: "faint",
};

/**
 * Undefined gives an empty text, while 0 gives "0ms". From one second on the unit changes: 1500
 * gives "1.5s" and 12600 gives "13s". There are no minutes, so 90000 gives "90s".
 */
export function formatStepDuration(milliseconds: number | undefined): string {
  if (milliseconds === undefined) return "";
  if (milliseconds < 1000) return `${milliseconds}ms`;
  const seconds = milliseconds / 1000;
  return seconds < 10 ? `${seconds.toFixed(1)}s` : `${Math.round(seconds)}s`;
}

/**
 * A stale run still counts as live, so shouldRefreshRun goes on allowing it to be read.
 */
export const isLiveRunStatus = (status: string): boolean => status === "running" || status === "stale";

export const shouldRefreshRun = ({ open, visible, status }: { open: boolean; visible: boolean; status: string }) =>
  open && visible && isLiveRunStatus(status);

/**
 * A verification counts as one and each capability by itself: with a verification, two
 * capabilities and one pull request the result is 4. Without evidence only the pull requests
 * count.
 */
export const runEvidenceCount = (evidence: CrewlineRunEvidence | undefined, prCount: number): number =>
  prCount +
  (evidence
    ? Number(evidence.verification !== null) +
      evidence.capabilitiesUsed.length +
      Number(evidence.contextSnapshotSha !== undefined) +
      Number(evidence.capabilityPackDigest !== undefined)
    : 0);

/**
 * Unknown has no tone, so whoever uses the table must choose a class for it.
 */
export const VERDICTS: Readonly<Record<"pass" | "fail" | "unknown", { label: string; tone?: Tone }>> = {
  pass: { label: "Passed", tone: "ok" },
  fail: { label: "Failed", tone: "danger" },
  unknown: { label: UNKNOWN_LABEL },
};
