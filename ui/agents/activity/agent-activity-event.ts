/*
 * Turns a loosely typed channel frame into an event the turn store can work with. A frame of
 * another type, or one that names no channel or no agent, gives null and is to be skipped. Other
 * unusable fields become null, undefined or 0 and do not reject the frame.
 */
import { parseEngineTime } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { filledText, isFilled } from "../wire-values";

export type AgentActivityEventType =
  "agent_token" | "agent_status" | "agent_tool_call" | "agent_tool_result" | "agent_complete";

const TYPES: readonly AgentActivityEventType[] = [
  "agent_token",
  "agent_status",
  "agent_tool_call",
  "agent_tool_result",
  "agent_complete",
];

/** A channel frame that says what an agent is doing. */
export interface AgentActivityEvent {
  type: AgentActivityEventType;
  channelSlug: string;
  agentSlug: string;
  /** Null at the channel's top level; undefined when the frame does not say. */
  parentId: string | null | undefined;
  /** On the agent's clock, as is `startedAt`. */
  time: number | null;
  /**
   * Orders frames that carry the same time. Without a usable number it is 0, so a second such
   * frame of the same moment counts as a repeat.
   */
  seq: number;
  startedAt: number | null;
  step?: number;
  maxSteps?: number;
  toolName: string | null;
}

const numberOf = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined;

/**
 * Finite numbers pass unchanged, filled text goes through the parser, and the rest gives null,
 * which lets `??` try the other spelling of the field.
 */
const timeOf = (value: unknown): number | null => numberOf(value) ?? (isFilled(value) ? parseEngineTime(value) : null);

export function parseAgentActivityEvent(frame: ChannelEvent): AgentActivityEvent | null {
  const type = TYPES.find((known) => known === frame.type);
  const { slug: channelSlug, agentSlug, parentId } = frame;
  if (!type || !isFilled(channelSlug) || !isFilled(agentSlug)) return null;
  return {
    type,
    channelSlug,
    agentSlug,
    parentId: parentId === undefined ? undefined : filledText(parentId),
    time: timeOf(frame.ts) ?? timeOf(frame.timestamp),
    seq: numberOf(frame.seq) ?? 0,
    startedAt: timeOf(frame.startedAt) ?? timeOf(frame.started_at),
    step: numberOf(frame.step),
    maxSteps: numberOf(frame.maxSteps),
    toolName: filledText(frame.toolName),
  };
}
