/*
 * Pins down how approvals are read, judged, merged, settled and shown, by calling the functions
 * with plain objects and no rendered surface or network. Most records come from the `record`
 * helper, so they pass through the real parser and carry the scopes, location and key it derives.
 * Tables cover the cases where a small change of input must flip the answer, such as a host name
 * or a status code.
 */
import { describe, expect, it } from "vitest";
import {
  type ApprovalRecord,
  applyApprovalDecision,
  approvalActionLocation,
  approvalExpiryText,
  cancelSessionApprovals,
  classifyApprovalDecisionError,
  formatArgsPreview,
  mergeApprovalRecord,
  parseApprovalPark,
  parseApprovalRecord,
  resolvedCallText,
} from ".";

/**
 * Overrides are spread last and use the engine's field names. Two records made without overrides
 * share session "s1" and call "c7", hence one idempotency key, which the merge tests depend on.
 */
const record = (fields: object = {}): ApprovalRecord =>
  parseApprovalRecord({
    id: "apr_1",
    session_id: "s1",
    tool_call_id: "c7",
    status: "pending",
    tool_name: "read",
    ...fields,
  });

it("reads an approval, and what its step adds to it", () => {
  // The rule id sits in the step context, not on the approval, so this also covers the fallback
  // from one to the other.
  const step_context = { task_id: "t1", scope_label: "write", rule_id: "control.handback.reapproval" };
  // The call id is turned into JSON before the pair is, which explains the doubled quotes in the
  // key. A status outside the known five must not end up as pending, and a blank message counts as
  // none.
  expect(record({ step_context, status: "approved_with_edits", message: " " })).toMatchObject({
    idempotencyKey: '["s1","\\"c7\\""]',
    visibility: "inbox",
    status: "rejected",
    taskId: "t1",
    scopeLabel: "write",
    controlReapproval: true,
    description: undefined,
  });
  // Input that is no object still yields a complete record, one that allows nothing lasting.
  expect(parseApprovalRecord("nonsense")).toMatchObject({ id: "", toolName: "tool", decisionScopes: ["once"] });
});

const external = { action_location: "external", task_id: "t1" };

// Duplicates collapse and the engine's order stays, while "once" is put first where it was not
// offered. "bashful_tool" is no shell tool because the name must hold "bash" as a whole word. An
// external call gets "always_task" only with both a task and a target, so the second "send" row,
// which has no address, falls back to "once".
it.each([
  ["read", {}, ["always_tool", "once", "always_tool"], ["always_tool", "once"]],
  ["delete_file", {}, ["always_tool", "once"], ["once"]],
  ["read", { scope_label: "destructive" }, ["always_tool"], ["once"]],
  ["run_shell", { tool_args: { cmd: "ls" } }, ["always_command"], ["once", "always_command"]],
  ["run_shell", {}, ["always_command"], ["once"]],
  ["bashful_tool", {}, ["always_tool"], ["once", "always_tool"]],
  ["send", { ...external, tool_args: { url: "https://a.example" } }, ["always_task"], ["once", "always_task"]],
  ["send", external, ["always_task", "always_tool"], ["once"]],
  ["read", {}, "always_tool", ["once"]],
])("offers for %s with %j no more than %j allows", (tool_name, fields, decision_scopes, offered) => {
  expect(record({ tool_name, decision_scopes, ...fields }).decisionScopes).toEqual(offered);
});

it.each([
  ["https://a.example/x", "external"],
  ["http://localhost:3000/x", "local"],
  ["http://127.0.0.1", "local"],
  ["http://[::1]:80/", "local"],
  ["http://localhost:80@evil.example/", "external"],
  ["http://localhost.evil.example/", "external"],
  ["https://[", "external"],
  ["/etc/hosts", "local"],
])("says of %s that it is %s", (url, location) => {
  expect(approvalActionLocation(undefined, "fetch", undefined, { url })).toBe(location);
});

it("keeps the flags of a parked call apart", () => {
  // The blank entry is dropped and the object gives its name. Reasons that mention neither flag
  // switch off `both` and the trifecta, although the step carries the data.
  const step = { schema_pin: { status: "changed" }, trifecta: { untrusted: [" ", { name: "mail" }], egress: [] } };
  expect(parseApprovalPark(step)).toMatchObject({ both: true, trifecta: { untrusted: ["mail"] } });
  expect(parseApprovalPark({ ...step, park_reasons: ["other"] })).toMatchObject({ both: false, trifecta: null });
  expect(parseApprovalPark({ trifecta: { egress: [" "] } })).toBeNull();
});

describe("a decision", () => {
  it("is final", () => {
    const approved = applyApprovalDecision(record(), { status: "approved", decidedBy: "admin", result: 1 }).next;
    expect(applyApprovalDecision(approved, { status: "rejected" })).toEqual({ next: approved, changed: false });
    // The local decision wins, yet the agent id arrives, because a field that is undefined locally
    // does not cover the fresh one.
    expect(mergeApprovalRecord(approved, record({ agent_id: "a1" }))).toMatchObject({
      status: "approved",
      agentId: "a1",
    });
  });

  it("made elsewhere is taken over", () => {
    const local = { ...record({ visibility: "inline" }), result: "kept" };
    expect(mergeApprovalRecord(local, record({ status: "approved", decided_by: "Ines" }))).toMatchObject({
      status: "approved",
      decidedBy: "Ines",
      visibility: "inline",
      result: "kept",
    });
    // Another call id makes another key, and the local record must come back as the very same
    // object.
    expect(mergeApprovalRecord(local, record({ status: "approved", tool_call_id: "c8" }))).toBe(local);
  });

  it("ends what a cancelled session had asked", () => {
    const records = new Map([
      ["a", record()],
      ["b", record({ status: "approved" })],
      ["c", record({ session_id: "s2" })],
    ]);
    const { next, cancelledKeys } = cancelSessionApprovals(records, "s1");
    expect([cancelledKeys, next.get("a")?.status]).toEqual([["a"], "cancelled"]);
    // Nothing is pending the second time, so the identical map comes back and callers can compare
    // by reference.
    expect(cancelSessionApprovals(next, "s1").next).toBe(next);
  });
});

// "already_done" is no race: the underscore is a word character, so the pattern finds no word
// boundary after "already". A pause code counts only together with 409.
it.each([
  [409, { code: "approval_target_changed" }, "invalidated"],
  [409, { code: "run_paused" }, "paused"],
  [409, {}, "raced"],
  [400, { error: "Approval already decided" }, "raced"],
  [400, { error: "already_done" }, "error"],
  [404, { error: "Pending approval request NOT found" }, "raced"],
  [500, { code: "run_paused" }, "error"],
])("takes %i %j for %s", (status, body, refusal) => {
  expect(classifyApprovalDecisionError(status, body)).toBe(refusal);
});

const NOW = Date.parse("2026-03-05T08:00:00Z");

// Rounding happens before the unit is final: 90 seconds read as 2 min, and 119.5 minutes as 2 h
// instead of 120 min. Hours still serve at 47, while 60 hours, or 2.5 days, become 3 days.
it.each([
  [90_000, "Expires in 2 min"],
  [119.5 * 60_000, "Expires in 2 h"],
  [47 * 3_600_000, "Expires in 47 h"],
  [60 * 3_600_000, "Expires in 3 days"],
  [0, "Expired: the agent has to ask again."],
])("tells %i ms before the end: %s", (ms, label) => {
  expect(approvalExpiryText(new Date(NOW + ms).toISOString(), NOW)?.label).toBe(label);
});

it("takes an engine's time without a zone for UTC", () => {
  expect(approvalExpiryText("2026-03-05 08:05:00", NOW)?.label).toBe("Expires in 5 min");
  expect(approvalExpiryText("soon", NOW)).toBeNull();
});

// Each secret value is "k" and a digit, so one pattern proves them all gone. "author" is hidden as
// well, since the key pattern finds "auth" inside it.
it("hides secrets at any depth", () => {
  const shown = formatArgsPreview(
    '{"api-key":"k1","a":{"Authorization":"k2","b":[{"password":"k3"}]},"author":"k4","c":1}',
  );
  expect(shown).not.toMatch(/k\d/);
  expect(shown).toContain('"c": 1');
  expect(formatArgsPreview("plain")).toBe("plain");
  // An object that holds itself makes the redaction recurse until the stack overflows, and that
  // error must end as text, not reach the caller.
  const circle: Record<string, unknown> = {};
  circle.self = circle;
  expect(formatArgsPreview(circle)).toBe("[unserializable]");
});

it.each([
  [{ kind: "http", method: "GET" }, "GET"],
  [{ kind: "sql" }, "SQL:"],
  [{ kind: "mcp", tool: "x" }, null],
])("writes the call %j as %j", (call, text) => expect(resolvedCallText(call)).toBe(text));
