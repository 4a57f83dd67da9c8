/*
 * Takes a flow through its activation, one request per step, and reports a refusal as a value
 * instead of raising it. The caller supplies the function that sends a step, so the sequence
 * itself knows no flow id.
 */
import { failureText, requestAsAdmin, wasAnswered } from "@core";
import { flowPath } from "./flow-client";
import { readFlowError } from "./flow-errors";

/**
 * The order is the order of the requests, and each name is also the last segment of its path.
 */
export const FLOW_ACTIVATION_STEPS = ["validate", "dry-run", "activate"] as const;
export type FlowActivationStep = (typeof FLOW_ACTIVATION_STEPS)[number];

export const ACTIVATION_FAILURE_TEXTS: Record<FlowActivationStep, string> = {
  validate: "Validation failed",
  "dry-run": "Dry run failed",
  activate: "Activation refused",
};

export const ACTIVATION_PROGRESS_TEXTS: Record<FlowActivationStep, string> = {
  validate: "Validating…",
  "dry-run": "Running dry run…",
  activate: "Activating…",
};

export type ActivationResult =
  { ok: true } | { ok: false; step: FlowActivationStep; message: string; details: readonly string[] };

/** The call of one step; it raises when the engine refuses. */
export const requestActivationStep =
  (flowId: string) =>
  (step: FlowActivationStep): Promise<unknown> =>
    requestAsAdmin(`${flowPath(flowId)}/${step}`, { method: "POST" });

function failureOf(step: FlowActivationStep, failure: unknown): ActivationResult {
  const text = ACTIVATION_FAILURE_TEXTS[step];
  if (wasAnswered(failure)) {
    const { message, details } = readFlowError(failure.body);
    // `||` also replaces an empty sentence: a 422 at the first step then gives "Validation failed
    // (HTTP 422)".
    return { ok: false, step, message: message || `${text} (HTTP ${failure.status})`, details };
  }
  return { ok: false, step, message: `${text}: ${failureText(failure, "request failed")}`, details: [] };
}

/** The engine runs a flow only after it has looked through it and tried it without effects. */
export async function activateFlow(
  request: (step: FlowActivationStep) => Promise<unknown>,
  onStep?: (step: FlowActivationStep) => void,
): Promise<ActivationResult> {
  for (const step of FLOW_ACTIVATION_STEPS) {
    // Told before the request, so the progress text can stand while the step runs.
    onStep?.(step);
    try {
      await request(step);
    } catch (failure) {
      // Ends the loop, so no later step is sent after a failure.
      return failureOf(step, failure);
    }
  }
  return { ok: true };
}
