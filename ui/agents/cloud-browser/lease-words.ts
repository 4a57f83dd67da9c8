/*
 * Puts a lease into the short words that the pane shows: time left, who steers, and which sites
 * are allowed.
 */
import { parseEngineTime } from "@core";
import type { CloudBrowserState } from "./watch-cloud-browser";

const MAX_SITES = 4;

export function timeLeftText(expiresAt: string, now: number): string {
  // Part of a second counts as a whole one, and a time that cannot be read counts as long past,
  // which gives "ending".
  const seconds = Math.ceil(((parseEngineTime(expiresAt) ?? 0) - now) / 1000);
  if (seconds <= 0) return "ending";
  // Minutes are rounded to the nearest: 100 seconds give "2 min left", 80 give "80 s left".
  return seconds >= 90 ? `${Math.round(seconds / 60)} min left` : `${seconds} s left`;
}

/** Who steers the browser. */
export function controlLabel({ lease, approval }: Pick<CloudBrowserState, "lease" | "approval">) {
  // Comes before the approval: once the user has control, a request still in the state no longer
  // matters.
  if (lease?.control === "human") return { kind: "human", text: "You have control", tone: "accent" } as const;
  return approval
    ? ({ kind: "requested", text: "Waiting for your approval", tone: "attention" } as const)
    : ({ kind: "agent", text: "Agent is browsing", tone: "working" } as const);
}

export const sitesText = (sites: readonly string[]): string =>
  sites.length
    ? `Allowed sites: ${sites.slice(0, MAX_SITES).join(", ")}${sites.length > MAX_SITES ? "..." : ""}`
    : "No sites allowed";
