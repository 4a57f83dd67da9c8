import { type FlowNodeData, jsonObjectTextIsBad, parseJsonObjectText } from "../../model";
import type { FieldValues } from "../fields/field-spec";

/** Objects that are edited as text, by the key of that text. */
const OBJECTS: ReadonlyMap<string, string> = new Map([
  ["headers_text", "headers"],
  ["tool_args_text", "tool_args"],
]);

/** What the fields show: the text as it was typed, else the stored object. An old branch holds its test as a condition. */
export function nodeValues(data: FlowNodeData): FieldValues {
  const texts = [...OBJECTS].flatMap(([textKey, key]) => {
    const isTyped = typeof data[textKey] === "string";
    return !isTyped && data[key] !== undefined ? [[textKey, JSON.stringify(data[key])]] : [];
  });
  return { ...data, expression: data["expression"] ?? data["condition"], ...Object.fromEntries(texts) };
}

/** What an edit changes in the node. The engine keeps the last object that could be read. */
export function nodeChange(key: string, value: string | number | undefined): FlowNodeData {
  const object = OBJECTS.get(key);
  if (object && typeof value === "string") {
    return jsonObjectTextIsBad(value) ? { [key]: value } : { [key]: value, [object]: parseJsonObjectText(value) };
  }
  return { [key]: key === "max_depth" ? value || 3 : value };
}
