/*
 * Reads the progress of a turn on the owner's machine from a stream part and words it for the
 * user.
 */
import { stripControlChars } from "@core";
import { asFields } from "../wire-values";

/** How far a turn is that runs on the owner's machine. */
export interface DedicatedHostPart {
  state: "queued" | "running";
  elapsedMs: number;
}

const DAY_MS = 86_400_000;

export function parseDedicatedHostPart(value: unknown): DedicatedHostPart | null {
  const part = asFields(value);
  // Takes both the wrapped part, with its fields under data, and the bare fields without a type.
  if (!part || (part["type"] !== undefined && part["type"] !== "data-dedicated-host")) return null;
  const data = part["type"] === undefined ? part : asFields(part["data"]);
  const state = typeof data?.["state"] === "string" ? data["state"] : data?.["kind"];
  if (state !== "queued" && state !== "running") return null;
  const elapsed = Number(data?.["elapsedMs"]);
  // Missing, unreadable or negative times become 0, and longer ones stop at a day.
  return { state, elapsedMs: Number.isFinite(elapsed) && elapsed > 0 ? Math.min(elapsed, DAY_MS) : 0 };
}

export function dedicatedHostProgressText(
  { state, elapsedMs }: DedicatedHostPart,
  sinceReceivedMs: number,
  ownerName?: string,
): string {
  const name = stripControlChars(ownerName).trim();
  const owner = name ? `${name}'s` : "the owner's";
  // A negative time since receipt counts as 0, so the seconds never fall below those reported.
  const seconds = Math.floor((elapsedMs + Math.max(0, sinceReceivedMs)) / 1000);
  return state === "running"
    ? `Running on ${owner} machine… (${seconds}s)`
    : `Waiting for ${owner} machine to pick this up… (${seconds}s)`;
}
