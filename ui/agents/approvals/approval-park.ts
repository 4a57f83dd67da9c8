/*
 * Reads the engine's untyped step context into the reasons why a call was held. parseApprovalPark
 * gets the definition finding and the data-flow finding separately, then decides whether both are
 * to be shown. Anything malformed yields null or an empty list, and names and texts are cut to
 * fixed lengths.
 */
import { cutText, listOf } from "@core";
import { asFields, isText, wordsOf } from "../wire-values";
import type { ApprovalPark, SchemaPin, Trifecta } from "./approval-record";

const MAX_NAMES = 20;

export function parseSchemaPin(value: unknown): SchemaPin | null {
  const pin = asFields(value);
  // Any other status gives no finding, even if the remaining fields are filled in.
  if (pin?.status !== "changed" && pin?.status !== "unverified") return null;
  const { status, unverified_reason: reason, summary } = pin;
  return {
    status,
    unverifiedReason: status === "unverified" && (reason === "store" || reason === "definition") ? reason : null,
    changedFields: listOf(pin.changed_fields)
      .filter((field) => wordsOf(field) !== null)
      .slice(0, MAX_NAMES)
      .map((field) => cutText(String(field), 200)),
    summary: isText(summary) ? cutText(summary, 600) : "",
    destructiveFlip: pin.destructive_flip === true,
    readOnlyFlip: pin.read_only_flip === true,
  };
}

function namesOf(value: unknown): string[] {
  const names: string[] = [];
  for (const entry of listOf(value)) {
    const name = wordsOf(entry) ?? wordsOf(asFields(entry)?.name);
    if (name) names.push(cutText(name.trim(), 120));
    // Counts accepted names, so unusable entries do not use up the limit of 20.
    if (names.length === MAX_NAMES) break;
  }
  return names;
}

export function parseTrifecta(value: unknown): Trifecta | null {
  const flags = asFields(value);
  if (!flags) return null;
  const trifecta = {
    privateData: namesOf(flags.private_data),
    untrusted: namesOf(flags.untrusted),
    egress: namesOf(flags.egress),
  };
  // Three empty lists count as no finding.
  return Object.values(trifecta).some((names) => names.length > 0) ? trifecta : null;
}

/** Why the engine put the call before a person, from the step that raised it. */
export function parseApprovalPark(stepContext: unknown): ApprovalPark | null {
  const step = asFields(stepContext);
  const schemaPin = parseSchemaPin(step?.schema_pin);
  const trifecta = parseTrifecta(step?.trifecta);
  if (!schemaPin && !trifecta) return null;
  const reasons = listOf(step?.park_reasons).filter(isText);
  // Next to a definition finding, the data-flow finding stays only if the reasons name it or none
  // are given. With reasons that list only something else, it is dropped; on its own it is kept
  // whatever they say.
  const both = Boolean(schemaPin && trifecta) && (reasons.length === 0 || reasons.includes("trifecta.runtime"));
  return { schemaPin, trifecta: schemaPin && !both ? null : trifecta, both };
}
