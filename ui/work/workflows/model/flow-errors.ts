/*
 * Reads the engine's refusals, whose bodies may have any shape, into a sentence and a list of
 * findings, and joins these into one text for the screen.
 */
import { listOf } from "@core";
import { isRecord } from "@shared/is-record";

export interface FlowError {
  message?: string;
  details: string[];
}

const textsOf = (value: unknown): string[] => listOf(value).filter((entry) => typeof entry === "string");
const errorsOf = (value: unknown): string[] => (isRecord(value) ? textsOf(value["errors"]) : []);

/** Why the engine refused a flow: its sentence, and what it found in the single steps. */
export function readFlowError(body: unknown): FlowError {
  if (!isRecord(body)) return { details: [] };
  const { error, details, validation, dryRun } = body;
  // `dryRun` counts only if `validation` is null or missing. Details `["a"]` with dry-run errors
  // `["b"]` give `["a", "b"]`.
  const found = [...textsOf(details), ...errorsOf(validation ?? dryRun)];
  return typeof error === "string" ? { message: error, details: found } : { details: found };
}

export const activationFailureText = ({ message, details }: { message: string; details: readonly string[] }): string =>
  details.length > 0 ? `${message}: ${details.join("; ")}` : message;

export function flowErrorText({ status, body }: { status: number; body: unknown }, fallback: string): string {
  const { message, details } = readFlowError(body);
  // The body's `message` is used only when `error` is no string.
  const said = message ?? (isRecord(body) && typeof body["message"] === "string" ? body["message"] : undefined);
  return said ? activationFailureText({ message: said, details }) : `${fallback} (HTTP ${status})`;
}
