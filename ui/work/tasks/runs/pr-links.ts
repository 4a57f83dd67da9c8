/*
 * Turns loosely typed link records into pull request links, joins a run's own with those of its
 * task, and opens them. The address is the identity throughout: each result holds it once.
 */
import { bridge } from "@core";
import { type CrewlineRun, type PrLink, parsePrLink } from "../../../crewline";

export interface RawPrLink {
  url?: unknown;
  state?: unknown;
  branch?: unknown;
}

export function parsePrLinks(links: readonly RawPrLink[] | undefined): PrLink[] {
  const found = new Map<string, PrLink>();
  for (const { url, state } of links ?? []) {
    // What parsePrLink does not accept is left out, and of duplicates the first stays.
    const link = parsePrLink(url, state);
    if (link && !found.has(link.url)) found.set(link.url, link);
  }
  return [...found.values()];
}

/** A run's pull requests; the task knows more about those of its branch. */
export function mergeBranchPrLinks(run: CrewlineRun, taskLinks: readonly RawPrLink[] | undefined): PrLink[] {
  const merged = new Map(run.prLinks.map((link) => [link.url, link]));
  // Without this check a run with no branch would match every task link that has none either.
  const ofBranch = run.branch ? (taskLinks ?? []).filter(({ branch }) => branch === run.branch) : [];
  // The task's link replaces the run's of the same address but keeps its place in the order; new
  // ones go to the end.
  for (const link of parsePrLinks(ofBranch)) merged.set(link.url, link);
  return [...merged.values()];
}

export const prLinkLabel = ({ repo, number }: PrLink): string => `${repo}#${number}`;

/** Opens it in the system's browser. */
export function openPrLink(url: string): void {
  const link = parsePrLink(url);
  if (!link) return;
  const openExternal = bridge()?.openExternal;
  if (openExternal) void openExternal(link.url);
  else window.open(link.url, "_blank", "noopener,noreferrer");
}
