/*
 * Reads the work objects that a tool result names in its envelope. An entity counts only if its
 * link, type and ref agree, and the list is short and without duplicates.
 */
import { listOf, textOf } from "@core";
import type { WorkObjectRef } from "../text/link-policy";
import { parseWorkObjectLink } from "../text/link-policy";
import { asFields } from "../wire-values";

const SCHEMA = "ToolEntityEnvelope@1";
const MAX_READ = 20;
const MAX_SHOWN = 3;

function entityRef(value: unknown): WorkObjectRef | null {
  const entity = asFields(value);
  const ref = asFields(entity?.["ref"]);
  const link = parseWorkObjectLink(textOf(entity?.["url"]) ?? "");
  // Ids are compared without case. A url for run_1 beside a ref to run_2 gives null.
  const isOne =
    link &&
    entity?.["type"] === link.type &&
    ref?.["type"] === link.type &&
    textOf(ref["id"])?.toLowerCase() === link.id.toLowerCase();
  return isOne ? link : null;
}

/** The pieces of work that a tool says it has touched. Tools from outside may only name tasks. */
export function parseEntityEnvelope(result: unknown, toolName: string): WorkObjectRef[] {
  const fields = asFields(result);
  const envelope = fields && Object.hasOwn(fields, "entity_envelope") ? asFields(fields["entity_envelope"]) : null;
  if (envelope?.["schema"] !== SCHEMA) return [];
  const refs = new Map<string, WorkObjectRef>();
  // Refused entities use up places too: a good one that comes 21st is not found.
  for (const entity of listOf(envelope["entities"]).slice(0, MAX_READ)) {
    const ref = entityRef(entity);
    // Keyed by type and id, a repeated object takes only one of the three places.
    if (ref && (ref.type === "task" || !toolName.startsWith("mcp_"))) refs.set(`${ref.type}:${ref.id}`, ref);
    if (refs.size === MAX_SHOWN) break;
  }
  return [...refs.values()];
}
