/*
 * Checks how the parts of a thread's messages become the steps of the computer view, and when a
 * plan counts as answered. The small builders reply, report and call make messages by hand, which
 * go straight into the functions under test, so nothing is rendered and no engine runs. The
 * expected ids, kinds and states spell out the rules that the collecting code has to keep.
 */
import { expect, test } from "vitest";
import type { ReplyStatus, ThreadMessage, ThreadPart } from "../chat-thread";
import { collectWorkspaceFrames, workspaceFramesSignature } from "./collect-workspace-frames";
import { frameArgsPreview } from "./frame-kind";
import { planDecision } from "./plan-decision";

/**
 * The id defaults to "m1", so a test that tells replies apart has to pass ids of its own, as the
 * plan test does with "m2" and "m3".
 */
const reply = (parts: ThreadPart[], type: "running" | "complete" | "cancelled" = "complete", id = "m1") => {
  const status: ReplyStatus = { type };
  return { key: id, id, role: "assistant", parts, status, createdAt: 5 } satisfies ThreadMessage;
};
const report = (data: object): ThreadPart => ({ type: "data", name: "ossen", data });
/**
 * The extra fields are spread last, so a test can add args or a result and also replace the
 * toolCallId.
 */
const call = (toolName: string, more: object = {}): ThreadPart => ({
  type: "tool-call",
  toolCallId: "",
  toolName,
  ...more,
});

test("steps are numbered within their message, and only what is a step takes a number", () => {
  const { frames } = collectWorkspaceFrames([
    reply([
      report({ kind: "workspace_diff", created: ["a.md"] }),
      report({ kind: "workspace_diff", created: [], modified: [], deleted: [] }),
      report({ kind: "workspace_diff", deleted: ["b\u0007.md"] }),
      call("ask_user", { result: { status: "waiting_for_user" } }),
      call("send_sms", { result: { approval_required: true } }),
      call("calc", { result: 4 }),
      report({ kind: "workspace_diff", modified: ["c"], step_index: 2 }),
      call("calc", { toolCallId: "t9", result: 5 }),
    ]),
  ]);
  // Both kinds of step share one count: two diffs take 0 and 1, so the first calc becomes tc_2.
  // The empty diff and the two calls that wait for the user take no number. A step_index or a
  // toolCallId that is given goes into the id instead of the count.
  expect(frames.map(({ id }) => id)).toEqual(["m1:wsd_auto_0", "m1:wsd_auto_1", "m1:tc_2", "m1:wsd_2", "m1:t9"]);
  expect(frames[1]?.diff?.deleted).toEqual(["b.md"]);
});

// A link wins over a path, and content among the arguments wins over the result "found".
test.each([
  ["search_docs", { query: "frost" }, { kind: "browser", url: "frost", content: "found" }],
  ["read", { path: "a.ts" }, { kind: "editor", file: "a.ts", content: "found" }],
  ["write", { path: "a.ts", content: "new" }, { kind: "editor", file: "a.ts", content: "new" }],
  ["open", { path: "a.ts", link: "https://x.example" }, { kind: "browser", url: "https://x.example" }],
  ["calc", {}, { kind: "terminal", label: "Calc", argsPreview: undefined }],
])("%s with %j", (toolName, args, expected) => {
  const { frames } = collectWorkspaceFrames([reply([call(toolName, { args, result: "found" })])]);
  expect(frames[0]).toMatchObject(expected);
});

// A call's own result or error outranks the state of its reply, which decides only while the call
// has neither.
test.each([
  ["running", {}, "running"],
  ["cancelled", {}, "error"],
  ["complete", {}, "complete"],
  ["running", { result: 1 }, "complete"],
  ["running", { errorText: "no" }, "error"],
] as const)("a call in a reply that is %s, with %j, is %s", (status, outcome, expected) => {
  const messages = [reply([call("calc", outcome)], status)];
  expect(collectWorkspaceFrames(messages)).toMatchObject({
    frames: [{ status: expected }],
    running: status === "running",
  });
});

test("growing output is no new step, a status is", () => {
  const signature = (outcome: object) => workspaceFramesSignature([reply([call("calc", outcome)], "running")]);
  expect(signature({ args: { a: 1 } })).toBe(signature({ args: { a: 12 } }));
  expect(signature({})).not.toBe(signature({ result: 1 }));
});

test("long arguments are cut to 120 characters", () => {
  expect(frameArgsPreview("x".repeat(300))).toBe(`${"x".repeat(117)}…`);
  expect(frameArgsPreview("x".repeat(120))).toHaveLength(120);
});

test("a plan waits until its own answer comes, also when that is in a later reply", () => {
  const first = { kind: "plan_review_request", steps: ["a"] };
  const second = { kind: "plan_review_request", steps: ["b"] };
  // The approval in m3 settles the plan of m2, the latest before it. The plan of m1 stays null,
  // which means still waiting, not refused.
  const asked = [reply([report(first)]), reply([report(second)], "complete", "m2")];
  const answered = [...asked, reply([report({ kind: "approval_response", approved: true })], "running", "m3")];
  expect(planDecision(asked, "m2", second)).toBeNull();
  expect(planDecision(answered, "m2", second)).toBe(true);
  expect(planDecision(answered, "m1", first)).toBeNull();
});
