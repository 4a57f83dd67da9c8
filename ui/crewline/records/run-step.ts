/*
 * Turns one raw step of a run into the fields that are shown for it, or null when it has no usable
 * sequence number. A type or status that isn't known becomes "unknown" and a field out of its
 * range is left out, so one odd field doesn't cost the whole step. The label table is both the
 * list of accepted types and the last choice for a title.
 */
import {
  boundedInt,
  clampRunText,
  cleanShortText,
  jsonPreview,
  plainObject,
  timestampText,
  UNKNOWN_LABEL,
} from "./run-text";

export const RUN_STEP_TEXT_LIMIT = 4000;
const WEEK_MS = 604_800_000;

export const RUN_STEP_TYPE_LABELS = {
  status: "Status",
  message: "Message",
  thinking: "Thinking",
  tool_call: "Tool call",
  tool_result: "Tool result",
  skill_activation: "Skill",
  subagent: "Subagent",
  file_change: "File change",
  suggested_tasks: "Suggested tasks",
  error: "Error",
  handoff: "Handoff",
  checkpoint: "Checkpoint",
} as const;

const STATUSES = ["pending", "running", "success", "failed", "error", "timeout", "skipped"] as const;

/**
 * Own keys alone count, so that an inherited name such as "toString" doesn't pass for a type.
 */
const isStepType = (value: unknown): value is keyof typeof RUN_STEP_TYPE_LABELS =>
  typeof value === "string" && Object.hasOwn(RUN_STEP_TYPE_LABELS, value);

export type CrewlineRunStep = NonNullable<ReturnType<typeof parseRunStep>>;

/** Null for what has no place in the order of steps. */
export function parseRunStep(value: unknown) {
  const step = plainObject(value);
  // Digits in a string count too: "7" gives 7, while 0, 1.5 and "1e3" end in null below.
  const seq = boundedInt(step?.["seq"], 1, Number.MAX_SAFE_INTEGER);
  if (!step || seq === undefined) return null;
  const stepType = isStepType(step["stepType"]) ? step["stepType"] : ("unknown" as const);
  const label = stepType === "unknown" ? UNKNOWN_LABEL : RUN_STEP_TYPE_LABELS[stepType];
  const sources = [step["textContent"], step["errorMessage"]];
  if (stepType === "tool_call") sources.push(jsonPreview(step["input"], RUN_STEP_TEXT_LIMIT));
  // The first source that still has text after cleaning wins, and its cut decides `truncated`. A
  // tool call with neither text nor error and an input of 5000 plain characters of JSON shows the
  // first 4000 and "…".
  const said = sources.map((source) => clampRunText(source, RUN_STEP_TEXT_LIMIT)).find(({ text }) => text);
  return {
    seq,
    stepType,
    status: STATUSES.find((known) => known === step["status"]) ?? ("unknown" as const),
    title: cleanShortText(step["toolName"], 120) ?? cleanShortText(step["name"], 200) ?? label,
    text: said?.text,
    truncated: step["truncated"] === true || said?.truncated === true,
    durationMs: boundedInt(step["durationMs"], 0, WEEK_MS),
    createdAt: timestampText(step["createdAt"]) ?? timestampText(step["ts"]),
  };
}
