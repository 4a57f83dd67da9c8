/*
 * Checks how raw run answers end up as the words that people read: outcome labels, plan progress,
 * notices about the actions of a stopped run, sizes and end reasons. Where a case needs a run, a
 * small raw answer goes through the real parser first, so a change in the parser can fail these
 * cases too. The functions for a stopped agent, for sizes and for end reasons are called directly.
 */
import { expect, it } from "vitest";
import {
  formatRunArtifactSize,
  isRunActive,
  parseRunRecord,
  runEffectsNotice,
  runEndReasonLabel,
  runOutcomeLabel,
  runPlanProgress,
  stoppedEffectKey,
  stoppedEffectsNotice,
} from ".";

/**
 * Throws instead of returning null, so a badly built case fails here and not in a later
 * comparison.
 */
const record = (fields: object) => {
  const run = parseRunRecord({ run: { id: "r1", ...fields } });
  if (!run) throw new Error("no run");
  return run;
};
/**
 * One criterion keeps a completed run from reading as one without criteria, so the verdict decides
 * the label.
 */
const criteria = [{ criterion: "All stations answer" }];
const check = (verdict: string, enforced: boolean, summary?: object) => ({
  ...{ status: "completed", criteria, done_check: { verdict, enforced, summary } },
});

// "cancelled" has no completion time but ends by its status, while "running" ends by its
// completion time. "constructor" would find an inherited member if labels were looked up in a
// plain object without a check. Unmet 2 and pending 1 make the 3 in the label.
it.each([
  [{}, "Status: unknown", true],
  [{ status: "cancelled" }, "Status: cancelled", false],
  [{ status: "running", completed_at: "2026-01-01T10:00:00Z" }, "Running", false],
  [{ status: "constructor" }, "Status: constructor", true],
  [{ status: "completed" }, "Completed (no acceptance criteria to check)", false],
  [check("fail", true), "Completed", false],
  [check("would_block", true, { unmet: 2, pending: 1 }), "Not done: 3 acceptance criteria not met", false],
  [check("would_block", true), "Not done: some acceptance criteria not met", false],
  [check("would_block", false), "The agent reported done, but some criteria are not met", false],
  [check("pass", true), "Verified: every acceptance criterion is met", false],
])("a run with %j reads %s", (fields, label, isActive) => {
  expect(runOutcomeLabel(record(fields)).label).toBe(label);
  expect(isRunActive(record(fields))).toBe(isActive);
});

it.each([[{ run: { id: 7 } }], [{}], [null], [{ run: [] }]])("%j holds no run", (answer) => {
  expect(parseRunRecord(answer)).toBeNull();
});

it("counts a plan by its steps where they say how they stand, else by the step that runs", () => {
  // These steps have no status, so the current step has to tell: while step 3 runs, 2 of 4 are
  // behind it.
  const plan = [1, 2, 3, 4].map((step_number) => ({ step_number, title: `Step ${step_number}` }));
  const running = { status: "running", plan, current_step: { step_number: 3 } };
  expect(runPlanProgress(record(running))).toBe("2/4 steps");
  expect(runPlanProgress(record({ ...running, status: "completed" }))).toBe("4/4 steps");
  // Index 0 is falsy, so the first step is done and the other three failed. Only the done one
  // counts, and the current step no longer matters.
  const known = plan.map((step, index) => ({ ...step, status: index ? "failed" : "done" }));
  expect(runPlanProgress(record({ ...running, plan: known }))).toBe("1/4 steps");
});

it("tells what became of the actions of a stopped run", () => {
  // Two pending rows name the same tool, which the headline must name once. The settlement has no
  // outcome and is expected to read as failed.
  const effects = (state: string) =>
    record({ effects: { state, pending: [{ tool: "sms" }, { tool: "sms" }], settlements: [{ tool: "call" }] } })
      .effects;
  expect(runEffectsNotice(effects("none"))).toBeNull();
  expect(runEffectsNotice(effects("outcome_unknown"))).toEqual({
    tone: "warning",
    headline: "Stopped — result unknown for: sms",
    lines: ["call finished after stop: failed"],
  });
  // The state picks the headline, although the pending rows are still in the answer.
  expect(runEffectsNotice(effects("settled"))?.headline).toBe("Stopped — all pending actions have since finished");
});

it("tells unknown results of a stopped agent from settled ones", () => {
  const card = { traceId: "t", agentSlug: "dispatch", parentId: null };
  const open = { tool: "send_sms", toolCallId: null, outcome: null };
  // The separator before the parent stays even when there is no parent.
  expect(stoppedEffectKey({ ...card, effects: [] })).toBe("t\0dispatch\0");
  expect(
    stoppedEffectsNotice({ ...card, effects: [open, open, { ...open, tool: "call", outcome: "failure" }] }),
  ).toEqual({
    tone: "warning",
    headline: "Stopped — result unknown for: send_sms",
    lines: ["call finished after stop: failed"],
  });
  expect(stoppedEffectsNotice({ ...card, effects: [{ ...open, outcome: "success" }] }).headline).toBe(
    "Stopped — all pending actions have now finished",
  );
});

it("names sizes and ends", () => {
  // 1536 is 1.5 times 1024; a whole number loses its decimals, so 2048 reads "2 KB".
  expect([640, 1536, 2048, 3 * 1024 ** 2].map(formatRunArtifactSize)).toEqual(["640 B", "1.5 KB", "2 KB", "3 MB"]);
  expect([null, "canceled", "out_of_budget"].map(runEndReasonLabel)).toEqual([
    null,
    "Stopped by the user",
    "Out of budget",
  ]);
});
