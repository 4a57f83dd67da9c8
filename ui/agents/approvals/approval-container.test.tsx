/*
 * Draws the approval container against a fake engine and a fake host, then checks what a person
 * reads, which buttons remain and which requests went out. One engine serves the whole run, and
 * its address must be on the global object before the interface modules load. A typical test sets
 * the engine's replies, shows a card, presses a button by its accessible name and waits for the
 * resulting sentence. The host and the signed-in admin are set up anew before each test, because a
 * test may sign the user out.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { workedMs } from "@shared/worked-ms";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterAll, afterEach, beforeEach, expect, it, vi } from "vitest";
import { type Answering, type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
// Static imports are evaluated before any statement here, so the two modules below are imported
// dynamically: they must load after the address is set.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const agents = await import("..");
const user = await import("../../core/session/user-auth");
afterAll(engine.stop);

/**
 * One mock serves the whole file. Cards are drawn with notify off unless a test asks otherwise, so
 * that the test which counts calls sees only its own.
 */
const notifyApprovalGate = vi.fn(async () => ({ ok: true }) as const);
beforeEach(() => {
  installFakeHost({ notifyApprovalGate });
  user.setUserData({ id: "usr_1", name: "Ines", email: "ines@weather.example", role: "admin" });
});
afterEach(() => {
  vi.restoreAllMocks();
  user.clearUserAuth();
});

const APPROVAL = { id: "apr_1", status: "pending", tool_name: "send_sms", session_id: "s1", tool_call_id: "c1" };

/** The decision is answered first, then the look at what became of it. */
const answer = (decision: EngineAnswer | "drop", fresh: object | null) => {
  // A POST is the decision and any other method is the follow-up read. A null fresh makes that
  // read fail with 500, while an empty object returns the base approval unchanged, which means
  // still pending.
  const answering: Answering = ({ method }) => {
    if (method === "POST") return decision;
    return fresh ? { json: { approval: { ...APPROVAL, ...fresh } } } : { status: 500 };
  };
  engine.answer(answering);
};

/**
 * The fields are raw wire names laid over the base approval, so each card also passes through the
 * parser.
 */
const show = (fields: object = {}, notify = false) =>
  render(<agents.ApprovalContainer record={agents.parseApprovalRecord({ ...APPROVAL, ...fields })} notify={notify} />);

/**
 * The async act flushes the updates that the click starts. The engine's reply may come later, so
 * tests still wait for the text that they expect.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole("button", { name })));

const ELSEWHERE = "Resolved on another surface before your decision.";
const IN_PROGRESS = { status: 409, json: { error: "idempotency_in_progress" } };

// Each row gives a name, the reply to the decision, the follow-up record, the expected text and
// whether "Allow once" must remain. For example, a bare 409 followed by a record rejected by
// Tomasz must read "Denied by Tomasz." plus the sentence about another surface, with the button
// gone. The same 409 with a record still pending is a plain failure, and the button stays.
it.each<[string, EngineAnswer | "drop", object | null, string | RegExp, boolean]>([
  [
    "the answer",
    { json: { decided_at: "2026-03-05T08:00:00Z", tool_result: { sent: 14 } } },
    null,
    "Approved by admin · Allow once.",
    false,
  ],
  ["no answer, but it went through", "drop", { status: "approved", decided_by: "Ines" }, "Approved by Ines.", false],
  ["no answer, still open", "drop", {}, /could not reach the server/, true],
  [
    "its first press still running",
    IN_PROGRESS,
    {},
    "Your previous request is still running. Wait for its reply before retrying.",
    true,
  ],
  ["its first press done", IN_PROGRESS, { status: "approved", decided_by: "Ines" }, "Approved by Ines.", false],
  [
    "another's refusal",
    { status: 409 },
    { status: "rejected", decided_by: "Tomasz" },
    `Denied by Tomasz. ${ELSEWHERE}`,
    false,
  ],
  ["a race that nobody won", { status: 409 }, {}, "Failed to approve", true],
  [
    "a race without a word on it",
    { status: 409 },
    null,
    "Already resolved elsewhere — reopen to see the outcome.",
    true,
  ],
  ["a fault", { status: 500 }, {}, "HTTP 500", true],
  ["a right that has ended", { status: 403 }, {}, "You are not allowed to do this.", true],
  ["a run that a person has", { status: 409, json: { code: "run_paused" } }, null, /^The run is paused/, true],
])("after %s tells the truth", async (_, decision, fresh, text, canAct) => {
  answer(decision, fresh);
  show();
  await press("Allow once");
  expect(
    await screen.findByText((_content, element) => {
      // Whole paragraphs and alerts are compared by their full text, since a sentence may be
      // spread over nested elements. A string has to match completely, so a stray extra word fails
      // the row.
      const own = element?.matches("p, [role=alert]") ? (element.textContent ?? "") : "";
      return typeof text === "string" ? own === text : text.test(own);
    }),
  ).toBeTruthy();
  expect(screen.queryByRole("button", { name: "Allow once" }) !== null).toBe(canAct);
  // Whatever became of the attempt, the first request must carry the role and the chosen scope. If
  // no request arrived, parsing the empty string throws and the test fails.
  expect(JSON.parse(engine.requests[0]?.body ?? "")).toEqual({ decided_by: "admin", decision_scope: "once" });
});

it("can only be denied once the call has changed", async () => {
  // With no follow-up record to be had, the code in the 409 body alone must be enough to withdraw
  // the approving button.
  answer({ status: 409, json: { code: "approval_target_changed" } }, null);
  show();
  await press("Allow once");
  expect(await screen.findByTestId("approval-invalidated")).toBeTruthy();
  expect(screen.queryByRole("button", { name: "Allow once" })).toBeNull();
  // Now the engine accepts, which shows that denying still works after the failed approval.
  answer({ json: {} }, null);
  await press("Deny");
  expect(await screen.findByText("Denied by admin.")).toBeTruthy();
});

it("decides on the approval that it shows", async () => {
  answer({ json: {} }, null);
  const { rerender } = show();
  const other = agents.parseApprovalRecord({ ...APPROVAL, id: "apr_2", tool_name: "deploy" });
  // The new record takes the same place in the tree, going from apr_1 to apr_2. The container keys
  // its state on the id, so nothing held for the first may reach the second.
  rerender(<agents.ApprovalContainer record={other} notify={false} />);
  expect(screen.getByText("deploy")).toBeTruthy();
  await press("Deny");
  await screen.findByText("Denied by admin.");
  expect(document.activeElement).toBe(screen.getByRole("region", { name: "Approval" }));
  // Comparing the full list also proves that apr_1 received no request.
  expect(engine.requests.map(({ path }) => path)).toEqual(["/api/admin/approvals/apr_2/reject"]);
});

it("takes over a decision though the engine names the call otherwise", async () => {
  // The shown record has no call id and the fresh one says "other", so the merge must not depend
  // on the two agreeing. The press is Deny, yet the card has to report the approval that won.
  answer({ status: 409 }, { status: "approved", decided_by: "Tomasz", tool_call_id: "other" });
  show({ tool_call_id: undefined });
  await press("Deny");
  expect(await screen.findByText(/Approved by Tomasz\./)).toBeTruthy();
});

/**
 * Stores the record that it is told of and passes a new callback on each draw, so every report
 * causes another draw. A container that reported again on redraw would push the count above one.
 */
function Caller({ told }: { told: () => void }) {
  const [, setResolved] = useState<object>();
  const onResolved = (record: object) => {
    told();
    setResolved(record);
  };
  return <agents.ApprovalContainer approvalId="apr_1" toolName="open_page" notify={false} onResolved={onResolved} />;
}

it("tells its caller of a decision once, though that draws it again", async () => {
  answer({ json: {} }, null);
  const told = vi.fn();
  render(<Caller told={told} />);
  await press("Deny");
  await screen.findByText("Denied by admin.");
  await expect.poll(() => told).toHaveBeenCalled();
  expect(told).toHaveBeenCalledOnce();
});

it("asks the host for one notification, however often it is shown", () => {
  // These are two separate mounts with the same call id, so state inside one component could not
  // hold the count to one. No other test uses c9.
  show({ tool_call_id: "c9" }, true);
  show({ tool_call_id: "c9" }, true);
  expect(notifyApprovalGate).toHaveBeenCalledTimes(1);
});

it("offers nothing to those who may not decide, nor after the end", () => {
  user.clearUserAuth();
  show();
  expect(screen.getByText("Awaiting an authorized approver…")).toBeTruthy();
  user.setUserData({ id: "usr_1", name: "Ines", email: "ines@weather.example", role: "admin" });
  vi.useFakeTimers();
  // The first card is still in the document, so the buttons are counted inside this card's own
  // container. It expires after 20 seconds and the timers advance 30, which puts it past its end.
  const { container } = show({ id: "apr_3", expires_at: new Date(Date.now() + 20_000).toISOString() });
  expect(container.querySelectorAll("button")).not.toHaveLength(0);
  act(() => void vi.advanceTimersByTime(30_000));
  expect(container.querySelectorAll("button")).toHaveLength(0);
  vi.useRealTimers();
});

it("keeps its answers when the time of day is set forward", () => {
  vi.useFakeTimers();
  const { container } = show({ expires_at: new Date(Date.now() + 300_000).toISOString() });
  // Moves the date on by an hour without letting that time pass. Only 30 of the 300 seconds then
  // elapse, so a card that trusted the date alone would wrongly close.
  vi.setSystemTime(Date.now() + 3_600_000);
  act(() => void vi.advanceTimersByTime(30_000));
  expect(container.querySelectorAll("button")).not.toHaveLength(0);
  vi.useRealTimers();
});

it("offers its answers on a computer whose clock is ahead by more than they wait", () => {
  const beforeNow = (ms: number) => new Date(Date.now() - ms).toISOString();
  // By the local clock this approval ended a second ago, but it waits 3,599 seconds from its
  // creation. That is 59.98 minutes, rounded up to 60, so the time left has to be counted from the
  // creation time.
  const { container } = show({ created_at: beforeNow(3_600_000), expires_at: beforeNow(1000) });
  expect(container.textContent).toContain("Expires in 60 min");
  expect(container.querySelectorAll("button")).not.toHaveLength(0);
});

it("shows a command in the order in which it runs", () => {
  // U+202E makes the text after it display from right to left, which could disguise the file name.
  // The direction marks must vanish, while the bell character must appear as a visible escape.
  const { container } = show({ tool_name: "bash", tool_args: { command: "rm \u202Etxt.a\u202C -rf\u0007" } });
  expect(container.querySelector("pre")?.textContent).toContain('"rm txt.a -rf\\u0007"');
});

it("is drawn at once, however many blanks its call holds", () => {
  // Work that grows with the square of the blanks would need about ten thousand million steps
  // here, far more than the limit is meant to allow.
  const start = workedMs();
  show({ tool_args: { text: " ".repeat(100_000) } });
  expect(workedMs() - start).toBeLessThan(2000);
});

it("approves with a standing grant exactly what was shown", async () => {
  const digest = `cg1:${"a".repeat(64)}`;
  const scope = { server: "sms", expires_at: "2026-03-06T08:00:00Z", max_uses: 5, members: [{ tool: "send" }] };
  const grant = { id: "g1", agent_id: "a1", server: "sms", expires_at: "x", max_uses: 5, uses: 0, status: "active" };
  let changed = true;
  // The suffixes are tested first, then the method. What is left is the POST that stores the
  // grant: it is refused once for a changed digest and accepted the second time, which forces a
  // second preview.
  engine.answer(({ method, path }) => {
    if (path.endsWith("/preview")) {
      return { json: { proposal: { approval_id: "apr_1", summary: "Send texts", consent_digest: digest, scope } } };
    }
    if (path.endsWith("/approve")) return { json: {} };
    if (method === "GET") return { json: { enabled: true, grants: [] } };
    if (changed) {
      changed = false;
      return { status: 409, json: { code: "consent_digest_mismatch" } };
    }
    return { json: { grant: { ...grant, consent_digest: digest, consent_summary: "Send texts" } } };
  });
  show({ tool_name: "invoke_mcp_tool" });
  fireEvent.click(await screen.findByTestId("approval-allow-kind"));
  await screen.findByTestId("class-grant-summary");
  await press("Allow and approve");
  expect((await screen.findByTestId("class-grant-error")).textContent).toMatch(/Review it again/);
  await screen.findByTestId("class-grant-summary");
  await press("Allow and approve");
  expect(await screen.findByText("Approved by admin.")).toBeTruthy();
  const posts = engine.requests.filter(({ method }) => method === "POST");
  expect(posts.map(({ path }) => path.replace(/^.*\//, ""))).toEqual([
    "preview",
    "grants",
    "preview",
    "grants",
    "approve",
  ]);
  // The fourth POST is the repeated grant, which must carry the digest from the preview. The fifth
  // is the approval itself, sent without a decision scope because the grant already covers later
  // calls.
  expect(JSON.parse(posts[3]?.body ?? "")).toMatchObject({ consent_digest: digest, max_uses: 5, connection_id: null });
  expect(JSON.parse(posts[4]?.body ?? "")).toEqual({ decided_by: "admin" });
});
