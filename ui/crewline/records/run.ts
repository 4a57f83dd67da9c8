/*
 * Reads a run's record into the fields that the interface uses. parseCrewlineRun takes the plain
 * fields itself, merges in what parseRunCodingMeta finds in the `metadata` of the same record, and
 * leaves the evidence to its own parser. The coding part needs nothing from the rest, so it can be
 * called alone with the raw record.
 */
import { Fields } from "./fields";
import { type PrLink, parsePrLink } from "./pr-link";
import { parseRunEvidence } from "./run-evidence";
import { cleanShortText, matching, plainObject } from "./run-text";

/** Whether a coding agent works in a checkout of a repository. */
export const isRepoRuntime = (runtime: string | null | undefined): boolean => /-repo(-remote)?$/.test(runtime ?? "");

export function parseRunCodingMeta(value: unknown) {
  const metadata = plainObject(plainObject(value)?.["metadata"]) ?? {};
  const canonical = plainObject(metadata["canonicalPr"]);
  const link = parsePrLink(canonical?.["url"]);
  // One link at most, from the canonical pull request; its repository also stands in for a missing
  // `repo`.
  const prLinks: PrLink[] = link ? [link] : [];
  // Text of another form is dropped, not put in lower case: "agent-repo" is kept and makes a
  // coding run below, while "Agent-Repo" becomes undefined and doesn't count as a repository
  // runtime.
  const runtime = matching(cleanShortText(metadata["runtime"], 64), /^[a-z0-9][a-z0-9-]{0,63}$/);
  return {
    runtime,
    runnerHost: cleanShortText(metadata["runnerHost"], 253) ?? cleanShortText(metadata["host"], 253),
    repo: cleanShortText(metadata["repo"], 200) ?? link?.repo,
    branch: cleanShortText(metadata["branch"], 255) ?? cleanShortText(canonical?.["branch"], 255),
    taskKey: cleanShortText(new Fields(value).text("taskKey"), 64),
    prLinks,
    isCodingRun: isRepoRuntime(runtime) || metadata["deliverable"] === "code" || link !== null,
  };
}

/** An agent's attempt at a task. */
export type CrewlineRun = ReturnType<typeof parseCrewlineRun>;

export function parseCrewlineRun(value: unknown) {
  const run = new Fields(value);
  return {
    id: run.text("id") ?? "",
    status: run.text("status") ?? "unknown",
    agentId: run.text("agentId"),
    agentName: run.text("agentName"),
    /** In percent. */
    progress: run.number("progress"),
    startedAt: run.text("startedAt"),
    completedAt: run.text("completedAt"),
    /** As the agent wrote it; what is shown is the evidence's `error`. */
    errorMessage: run.text("errorMessage"),
    taskId: run.text("taskId"),
    taskTitle: cleanShortText(run.value("taskTitle"), 300),
    ...parseRunCodingMeta(value),
    evidence: parseRunEvidence(value),
  };
}
