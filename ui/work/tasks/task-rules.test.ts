/*
 * Checks the rules behind tasks with literal values, without a screen or a service: mentions in
 * comments, the origin of a task, the paging of run steps, pull request links, labels, markdown
 * edits, and what came of a request to an agent. Runs and comments pass through the parsers first
 * where a rule works on parsed records, so these tests also depend on what the parsers keep.
 */
import { expect, it } from "vitest";
import { parseCrewlineComment, parseCrewlineRun } from "../../crewline";
import {
  findMentionSource,
  insertMention,
  mentionQueryAt,
  replaceAgentMention,
  splitAgentMentions,
} from "./comments/mentions";
import { DISPATCH_TIMEOUT_MS, detectRunStart } from "./dispatch/detect-run-start";
import { classifyRunStartError } from "./dispatch/dispatch-errors";
import { taskOriginIn } from "./inspector/task-origin";
import { applyMarkdown } from "./parts/markdown-edit";
import { mergeBranchPrLinks } from "./runs/pr-links";
import { loadRunStepsIncremental } from "./runs/run-steps";
import { codingRuntimeLabel, formatStepDuration } from "./runs/run-words";

const A = "@[agent:a|Solder]";
const B = "@[agent:b|Porter]";

it("finds what had called an agent, and calls that agent alone", () => {
  const said = (authorType: string, content: string) => ({ authorType, content });
  const failure = said("system", "**@Solder** couldn’t complete this.");
  const comments = [said("human", `${A} and ${B}, look`), said("agent", `${A} hm`), failure];
  const source = findMentionSource(comments, 2);
  // The search starts from the failure at index 2, passes over the agent's own comment and stops
  // at the human one. Porter's mention becomes plain text, so that sending this again calls Solder
  // alone. In the next case the human comment mentions only Porter while the failure names Solder,
  // so nothing is found.
  expect(source).toBe(`${A} and @Porter, look`);
  expect(findMentionSource([said("human", B), failure], 1)).toBeNull();
  // Only the first mention becomes a live one and the second turns into plain text, so the agent
  // is called once. The bracket is dropped from the name, as it would end the mention too early.
  expect(replaceAgentMention(`${A} or ${A}`, { id: "b", name: "Por]ter" })).toBe(`${B} or @Porter`);
  expect(splitAgentMentions(`x${A}`)).toEqual([
    { kind: "text", value: "x" },
    { kind: "mention", value: "Solder", id: "a" },
  ]);
});

it.each([
  ["@", ""],
  ["ask @so", "so"],
  ["ines@so", null],
  ["@so now", null],
])("offers agents after %j", (text, query) => expect(mentionQueryAt(text)).toBe(query));

it("puts a name where the caret stands", () => {
  expect(insertMention("ask @so now", 7, { id: "a", name: "Solder" })).toEqual({ text: `ask ${A} now`, caret: 22 });
});

it.each([
  [
    "origin: qor://agent/Solder/conversation/c-1/message/m1",
    { agentSlug: "solder", conversationId: "c-1", messageId: "m1" },
  ],
  ["Text\nOrigin: #Frost-Alerts/cmsg_A1", { kind: "channel", slug: "frost-alerts", threadRootId: "cmsg_A1" }],
  ["original: lab/msg_1", null],
])("reads where a task comes from in %j", (text, origin) => {
  if (origin) expect(taskOriginIn(text)).toMatchObject(origin);
  else expect(taskOriginIn(text)).toBeNull();
});

it("reads all steps of a long run and keeps the newest", async () => {
  const steps = Array.from({ length: 7200 }, (_, at) => ({ seq: at + 1, stepType: "status" }));
  const read = async (after: number, limit: number) => ({ data: steps.slice(after, after + limit) });
  const first = await loadRunStepsIncremental(null, read);
  expect(first.hasMore).toBe(true);
  const log = await loadRunStepsIncremental(first, read);
  // The first call stops before the end, and the second goes on from the log it returned. Of 7200
  // steps the newest 500 stay and 6700 are only counted as dropped.
  expect([log.steps.at(-1)?.seq, log.steps.length, log.dropped, log.hasMore]).toEqual([7200, 500, 6700, false]);
});

it("prefers what the task knows of a run's pull request", () => {
  const url = "https://github.com/tide/hull/pull/3";
  const run = parseCrewlineRun({ id: "r", metadata: { branch: "fix", canonicalPr: { url } } });
  const links = [
    { url, state: "merged", branch: "fix" },
    { url: url.replace("3", "4"), branch: "other" },
  ];
  // Both sources name the same address, so they merge into one link that takes its state from the
  // task. The link of the other branch is left out, as the expected list has one entry.
  expect(mergeBranchPrLinks(run, links)).toMatchObject([{ number: 3, state: "merged" }]);
});

it("writes runtimes, durations and markdown", () => {
  expect(["codex-repo-remote", "claude-code-repo", "own", null].map(codingRuntimeLabel)).toEqual([
    "Codex (remote)",
    "Claude Code",
    "own",
    "Unknown",
  ]);
  expect([999, 1500, 12_500, undefined].map(formatStepDuration)).toEqual(["999ms", "1.5s", "13s", ""]);
  const edit = { value: "a\nbc", start: 2, end: 4 };
  // The selection from 2 to 4 is "bc". It moves by one for the opening bracket, so the same
  // letters stay selected.
  expect(applyMarkdown(edit, { title: "Link", wrap: ["[", "](url)"] })).toEqual({
    value: "a\n[bc](url)",
    start: 3,
    end: 5,
  });
  expect(applyMarkdown({ ...edit, start: 0 }, { title: "Quote", prefix: "> " }).value).toBe("> a\n> bc");
});

const agent = { id: "a", name: "Solder" };
/**
 * The run "old" was there before the request, so it can never count as its result; a run with
 * another id can.
 */
const pending = { kind: "pending", agent, since: 0, baselineRunIds: ["old"], commentId: "c1" } as const;
/**
 * c1 stands for the comment that made the request, and c2 for what the system says after it.
 */
const reply = (content: string) =>
  ["c1", "c2"].map((id) => parseCrewlineComment({ id, authorType: "system", content: id === "c1" ? "" : content }));

it.each([
  ["a new run", [{ id: "new", agentId: "a" }], "", { kind: "started", runId: "new" }],
  [
    "a refused run",
    [{ id: "new", agentId: "a", errorMessage: "repo_not_admitted" }],
    "",
    { kind: "error", error: { code: "repo_not_allowlisted" } },
  ],
  ["an old run", [{ id: "old", agentId: "a" }], "", null],
  ["an acknowledgement", [], "**@Solder** picked this up.", null],
  ["another agent's refusal", [], "**@Porter** is off.", null],
  [
    "a queue",
    [],
    "**@Solder** is already working on this task.",
    { kind: "queued", note: "@Solder is already working on this task." },
  ],
  [
    "a refusal",
    [],
    "\n**@Solder** is off.",
    { kind: "error", error: { message: "Crewline did not start the run: @Solder is off." } },
  ],
])("tells what came of a request by %s", (_, runs, said, outcome) => {
  const found = detectRunStart(pending, runs.map(parseCrewlineRun), reply(said), 5);
  if (outcome) expect(found).toMatchObject(outcome);
  else expect(found).toBeNull();
});

it("gives up after ninety seconds", () => {
  expect(detectRunStart(pending, [], [], DISPATCH_TIMEOUT_MS + 1)).toMatchObject({ error: { code: "timeout" } });
});

// The last message contains "connect" inside "Reconnect", yet must not be taken for a network
// failure.
it.each([
  [{ status: 403 }, "permission"],
  [{ status: 400, serverCode: "repo_not_admitted" }, "repo_not_allowlisted"],
  [{ status: 503 }, "network"],
  [new Error("connect ECONNREFUSED"), "network"],
  [new Error("Reconnect before trusting this projection."), "unknown"],
])("classifies %j", (failure, code) => expect(classifyRunStartError(failure).code).toBe(code));
