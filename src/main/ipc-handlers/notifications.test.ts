/*
 * Feeds raw payloads through fieldsOf into four request readers and checks what comes back. An
 * object in the third column lists fields that the request must have; null there means that the
 * whole request is refused.
 */
import { expect, it } from "vitest";
import { approvalGateRequest, crewlineRequest, fieldsOf, runRequest, scheduledRequest } from "./notifications";

/**
 * Longer than each cut tested below, at 300, 160 and 80 letters.
 */
const long = "x".repeat(500);

it.each([
  [approvalGateRequest, { approvalId: "a", toolName: "t", message: long }, { message: long.slice(0, 300) }],
  [approvalGateRequest, { approvalId: "a", urgent: true }, null],
  [crewlineRequest, { taskId: "t", kind: "inbox", title: long }, { kind: "inbox", title: long.slice(0, 160) }],
  [crewlineRequest, { taskId: "t", kind: "comment" }, { kind: "agent_comment", snippet: "" }],
  [crewlineRequest, { taskKey: "T-1" }, null],
  [runRequest, { traceId: long }, { traceId: long.slice(0, 80) }],
  [runRequest, { traceId: 7 }, null],
  [scheduledRequest, { runId: "r", taskId: long }, { taskId: long.slice(0, 80) }],
  [scheduledRequest, { runId: "r", taskId: "a b" }, null],
  [scheduledRequest, { runId: "r", taskId: "" }, null],
  [scheduledRequest, { taskId: "t" }, null],
  [runRequest, null, null],
])("%o reads %o", (read, payload, expected) => {
  const request = read(fieldsOf(payload));
  // toMatchObject passes over fields that the row does not name, so a row pins down just the ones
  // it lists.
  if (expected) expect(request).toMatchObject(expected);
  else expect(request).toBeNull();
});
