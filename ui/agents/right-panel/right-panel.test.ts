/*
 * Pins down how a tool call in a reply becomes a step, and how the toolbox is searched and
 * counted. Both parts call the pure functions directly, without rendering.
 */
import { expect, test } from "vitest";
import type { ReplyStatus, ThreadMessage, ToolCallPart } from "../chat-thread";
import { searchToolbox, toolTotal } from "./agent-tools";
import { threadExecutionSteps } from "./execution-steps";

/**
 * Wraps one call in one assistant reply and returns the step's type and status as one text. A
 * missing step would read "undefined undefined" and fail the comparison instead of throwing.
 */
const stepOf = (outcome: Partial<ToolCallPart>, type: "running" | "complete" | "cancelled") => {
  const status: ReplyStatus = { type };
  const part = { type: "tool-call", toolCallId: "t", toolName: "web_fetch", ...outcome } as const;
  const reply: ThreadMessage = { key: "m", id: "m", role: "assistant", parts: [part], status, createdAt: 1 };
  const [step] = threadExecutionSteps([reply]);
  return `${step?.type} ${step?.status}`;
};

// Cancelling a reply fails a call that has no result but leaves a finished one complete. A result
// that waits for the person keeps the call running, even in a complete reply.
test.each([
  [{}, "running", "tool_call running"],
  [{ result: 1 }, "running", "tool_result complete"],
  [{ result: { approval_required: true } }, "running", "tool_call running"],
  [{ result: { status: "waiting_for_user" } }, "complete", "tool_call running"],
  [{}, "cancelled", "error error"],
  [{ result: 1 }, "cancelled", "tool_result complete"],
  [{ errorText: "no" }, "complete", "error error"],
] as const)("a call with %j in a reply that is %s: %s", (outcome, reply, expected) => {
  expect(stepOf(outcome, reply)).toBe(expected);
});

test("a search keeps a server with all its tools when one of them fits", () => {
  const tool = { id: "1", name: "send_sms", description: "", handlerType: "", needsApproval: false, enabled: true };
  const offered = [
    { name: "hourly_history", description: "" },
    { name: "forecast_grid", description: "" },
  ];
  // Its own name does not fit the query; it stays because of "forecast_grid" and keeps
  // "hourly_history" as well. The total is 1 + 12 = 13, although only two of its tools are listed.
  const archive = { id: "a", name: "archive", isActive: true, transport: "sse", toolCount: 12, tools: offered };
  const box = { tools: [tool], servers: [archive] };
  expect(searchToolbox(box, " FORECAST ")).toEqual({ tools: [], servers: [archive] });
  expect(toolTotal(box)).toBe(13);
});
