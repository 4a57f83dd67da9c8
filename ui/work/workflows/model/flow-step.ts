import type { UnknownRecord } from "@shared/is-record";
import { newFlowStepId } from "./new-ids";
import { BRANCH_LABELS, FLOW_NODE_TYPES } from "./node-types";

export interface FlowBranch {
  label: string;
  /** The position of the step that it leads to, from 0. */
  target: number;
}

/** The texts of a step, by the names that a node's data has for them. */
export type StepText =
  | "prompt"
  | "condition"
  | "expression"
  | "goal"
  | "evidence"
  | "tool_name"
  | "tool_args_text"
  | "url"
  | "method"
  | "headers_text"
  | "body_template"
  | "channel_id"
  | "title"
  | "description"
  | "task_priority"
  | "assign_to"
  | "assign_type"
  | "post_content"
  | "parent_id"
  | "child_agent_id"
  | "delegate_message"
  | "context_sharing"
  | "reason"
  | "priority"
  | "loop_id"
  | "loop_version";

/** A step of the linear form: each runs after the one before it, and only branching ones name what follows. */
export interface FlowStep extends Partial<Record<StepText, string>> {
  id: string;
  type: string;
  label: string;
  max_depth?: number;
  trigger?: UnknownRecord;
  branches?: readonly FlowBranch[];
  /** What the node's data holds beyond the keys of the linear form. */
  _extraData?: UnknownRecord;
}

const FIRST_FIELDS: ReadonlyMap<string, Partial<FlowStep>> = new Map([
  ["tool_call", { tool_args_text: "{}" }],
  ["http_request", { method: "GET", headers_text: "{}" }],
  ["create_task", { task_priority: "medium" }],
  ["delegate", { context_sharing: "none", max_depth: 3 }],
  ["handoff", { priority: "medium" }],
]);

export function newFlowStep(type: string, position: number): FlowStep {
  const branches = BRANCH_LABELS.get(type)?.map((label) => ({ label, target: position + 1 }));
  return {
    id: newFlowStepId(),
    type,
    label: FLOW_NODE_TYPES.get(type) ?? "",
    ...(branches && { branches }),
    ...FIRST_FIELDS.get(type),
  };
}
