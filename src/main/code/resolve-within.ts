import type { WorkspaceDesk } from "./code-workspace-desk";
import { badSegment, isInside, isUncLike, splitPath } from "./code-workspace-paths";

export type Resolved = { real: string } | { err: "bad-path" | "denied" | "not-found" | "outside-root" };

/** The real path of what lies at `rel` in the folder, whichever links lead there, unless they lead out of it. */
export async function resolveWithin(
  rootReal: string,
  rel: unknown,
  { files, rules }: Pick<WorkspaceDesk, "files" | "rules">,
): Promise<Resolved> {
  if (typeof rel !== "string" || rel.includes("\0")) return { err: "bad-path" };
  if (rel === "") return { real: rootReal };
  if (rules.isAbsolute(rel) || isUncLike(rel) || /^[A-Za-z]:/.test(rel)) return { err: "bad-path" };
  const segments = splitPath(rel);
  for (const segment of segments) {
    const reason = badSegment(segment);
    if (reason) return { err: reason === "denied" ? "denied" : "bad-path" };
  }
  const real = await files.realpath(rules.join(rootReal, ...segments)).catch(() => null);
  if (real === null) return { err: "not-found" };
  if (isUncLike(real) || !isInside(rootReal, real, rules)) return { err: "outside-root" };
  const way = rules.relative(rootReal, real);
  // A link with a harmless name may lead to one that is denied.
  return way !== "" && splitPath(way).some(badSegment) ? { err: "denied" } : { real };
}
