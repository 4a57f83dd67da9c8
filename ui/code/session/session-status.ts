/*
 * Boils the state of a session down to one status word, with a label and, for some, a tone.
 */
import type { Tone } from "@core";
import type { CodeSessionViewState } from "./session-state";

export type CodeSessionStatus = "new" | "starting" | "ended" | "needs-you" | "working" | "ready";

/**
 * The phases "starting" and "ended" are returned as they are. Within a live session a pending
 * question is looked for first, so it shows as "needs-you" even while the turn is active.
 */
export function codeSessionStatusOf({ phase, items, turnActive }: CodeSessionViewState): CodeSessionStatus {
  if (phase === "idle") return "new";
  if (phase !== "live") return phase;
  if (items.some((item) => item.kind === "tool" && item.permission?.status === "pending")) return "needs-you";
  return turnActive ? "working" : "ready";
}

export const CODE_SESSION_STATUS_LABELS: Record<CodeSessionStatus, string> = {
  new: "New",
  starting: "Starting",
  ended: "Ended",
  "needs-you": "Needs you",
  working: "Working",
  ready: "Ready",
};

/** Those that a list names; the others say nothing that one has to know. */
export const CODE_SESSION_STATUS_TONES: Partial<Record<CodeSessionStatus, Tone | "plain">> = {
  starting: "working",
  "needs-you": "attention",
  working: "working",
  ended: "plain",
};
