/*
 * Turns the tool calls of a thread into a flat list of steps and reports that list to a listener.
 * The observer draws nothing; it gives useThreadReport a signature and the mapping, both built on
 * threadExecutionSteps, so the two cannot disagree about what a step is.
 */
import { stripControlChars } from "@core";
import { type CallOutcome, callOutcome, type ThreadMessage, useThreadReport, waitsForPerson } from "../chat-thread";
import { toolTitleCase } from "../tool-calls/tool-title-case";
import { truncateStepDetail } from "../workspace-frames/frame-kind";

/** A call of the conversation on screen. */
export interface AgentExecutionStep {
  id: string;
  type: "tool_call" | "tool_result" | "error";
  label: string;
  detail?: string;
  status: CallOutcome;
  timestamp: number;
}

export function threadExecutionSteps(messages: readonly ThreadMessage[]): AgentExecutionStep[] {
  const steps: AgentExecutionStep[] = [];
  for (const { role, parts, status: reply, createdAt: timestamp, stored } of messages) {
    if (role !== "assistant" || stored) continue;
    for (const part of parts) {
      if (part.type !== "tool-call") continue;
      const status = callOutcome(part, reply);
      // A result that still waits for the person is no outcome yet, so such a call stays a
      // "tool_call".
      const hasResult = part.result !== undefined && !waitsForPerson(part.result);
      // A call without an id gets one from the time of its reply and the number of steps before
      // it, such as "1-0". An error outranks a result when the type is chosen.
      steps.push({
        id: part.toolCallId || `${timestamp}-${steps.length}`,
        type: status === "error" ? "error" : hasResult ? "tool_result" : "tool_call",
        label: toolTitleCase(stripControlChars(part.toolName) || "tool"),
        detail: truncateStepDetail(part.args),
        status,
        timestamp,
      });
    }
  }
  return steps;
}

/**
 * Label and detail are left out, so a change in those alone gives the same signature.
 */
export const executionStepsSignature = (steps: readonly AgentExecutionStep[]): string =>
  steps.map(({ id, type, status }) => `${id}:${type}:${status}`).join("|");

const signatureOf = (messages: readonly ThreadMessage[]) => executionStepsSignature(threadExecutionSteps(messages));

/** Tells the steps of the thread whenever one comes or changes. */
export function ExecutionStepsObserver({ onSteps }: { onSteps: (steps: AgentExecutionStep[]) => void }) {
  useThreadReport(signatureOf, threadExecutionSteps, onSteps);
  return null;
}
