import { FLOW_NODE_TYPES, type FlowStep } from "../../model";

/** The label follows the type until somebody has given it a name of its own. */
export function typeChange({ type, label }: FlowStep, next: string): Partial<FlowStep> {
  const follows = label === FLOW_NODE_TYPES.get(type);
  return { type: next, ...(follows && { label: FLOW_NODE_TYPES.get(next) ?? "" }) };
}

/** Texts that the node editor keeps beside the object itself; it would show the old one after a change made here. */
const KEPT_TEXTS = ["tool_args_text", "headers_text"];

export function fieldChange({ _extraData }: FlowStep, key: string, value: unknown): Partial<FlowStep> {
  if (!_extraData || !KEPT_TEXTS.includes(key) || !(key in _extraData)) return { [key]: value };
  const { [key]: _, ...left } = _extraData;
  return { [key]: value, _extraData: Object.keys(left).length > 0 ? left : undefined };
}
