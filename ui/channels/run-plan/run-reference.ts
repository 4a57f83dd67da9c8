import { isValidRunId } from "@core";
import type { ChannelMessage } from "../record";

/** The run that an agent's message came from. */
export interface RunReference {
  traceId: string;
  toolCalls: number;
}

export const RUN_PLAN_TOOL_CALLS_CAP = 100_000;

/** Null for a message that came from no run, or from one that used no tools. */
export function runReferenceOf({ authorType, metadata }: ChannelMessage): RunReference | null {
  if (authorType !== "agent" || !metadata) return null;
  const own = (key: string): unknown => (Object.hasOwn(metadata, key) ? metadata[key] : undefined);
  const traceId = own("trace_id");
  const toolCalls = own("tool_calls");
  if (!isValidRunId(traceId) || typeof toolCalls !== "number" || !Number.isInteger(toolCalls) || toolCalls < 1) {
    return null;
  }
  return { traceId, toolCalls: Math.min(toolCalls, RUN_PLAN_TOOL_CALLS_CAP) };
}
