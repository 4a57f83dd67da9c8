import { cutText, listOf, placeLink, stripControlChars } from "@core";
import type { BlockTone } from "../rich-blocks";
import type { WorkObjectType } from "../text/link-policy";
import { asFields, filledText } from "../wire-values";

export interface WorkObjectAction {
  /** The card knows "open", "review" and "copy_link". */
  id: string;
  label: string;
}

/** A task, run, approval or deliverable as its card shows it, in the engine's own field names. */
export interface WorkObject {
  schema: "WorkObject@1";
  entity_type: WorkObjectType;
  ref: { type: WorkObjectType; id: string };
  url: string;
  title: string;
  display_id?: string;
  status?: { label: string; tone: BlockTone };
  /** Rises with every change. */
  version: number;
  fields: { label: string; value: string }[];
  actions: { primary: WorkObjectAction[]; overflow: WorkObjectAction[] };
  /** False for a snapshot that never changes. */
  is_refreshable: boolean;
}

export const WORK_OBJECT_CAPS = { primary: 2, overflow: 5, fields: 6, text: 160 } as const;

const TONES: readonly BlockTone[] = ["neutral", "success", "warning", "danger", "info"];

const clean = (value: unknown): string => cutText(stripControlChars(value), WORK_OBJECT_CAPS.text);
const cleanText = (value: unknown): string => clean(filledText(value));

export interface WorkObjectParts {
  title: string;
  displayId?: string | null;
  status?: { label: string; tone: BlockTone } | null;
  version: number;
  /** A field without a value is left out. */
  fields: readonly { label: string; value: string | null | undefined }[];
  primary: readonly WorkObjectAction[];
  overflow: readonly WorkObjectAction[];
  refreshable: boolean;
}

export const workObjectUrl = (type: WorkObjectType, id: string): string => placeLink({ kind: type, id });

/** Puts a record together within the bounds that a card has room for. */
export function makeWorkObject(type: WorkObjectType, id: string, parts: WorkObjectParts): WorkObject {
  const cleanAction = (action: WorkObjectAction) => ({ id: clean(action.id), label: clean(action.label) });
  const { status } = parts;
  return {
    schema: "WorkObject@1",
    entity_type: type,
    ref: { type, id },
    url: workObjectUrl(type, id),
    title: clean(parts.title),
    display_id: parts.displayId ? clean(parts.displayId) : undefined,
    status: status ? { label: clean(status.label), tone: status.tone } : undefined,
    version: parts.version,
    fields: parts.fields
      .map(({ label, value }) => ({ label: clean(label), value: clean(value) }))
      .filter(({ value }) => value !== "")
      .slice(0, WORK_OBJECT_CAPS.fields),
    actions: {
      primary: parts.primary.slice(0, WORK_OBJECT_CAPS.primary).map(cleanAction),
      overflow: parts.overflow.slice(0, WORK_OBJECT_CAPS.overflow).map(cleanAction),
    },
    is_refreshable: parts.refreshable,
  };
}

/** An invalid entry among the first ones is not made up for by a later one. */
const readActions = (list: unknown, cap: number): WorkObjectAction[] =>
  listOf(list)
    .slice(0, cap)
    .map((entry) => ({ id: cleanText(asFields(entry)?.id), label: cleanText(asFields(entry)?.label) }))
    .filter(({ id, label }) => id !== "" && label !== "");

/** Reads the engine's answer. Its address is not taken over: the client builds its own from type and id. */
export function parseWorkObjectResponse(body: unknown, type: WorkObjectType): WorkObject | null {
  const object = asFields(asFields(body)?.work_object);
  const ref = asFields(object?.ref);
  const id = filledText(ref?.id);
  if (object?.schema !== "WorkObject@1" || object.entity_type !== type || ref?.type !== type || !id) return null;
  const { version } = object;
  const status = asFields(object.status);
  const label = cleanText(status?.label);
  const actions = asFields(object.actions);
  return makeWorkObject(type, id, {
    title: cleanText(object.title) || "Untitled",
    displayId: cleanText(object.display_id),
    status: label ? { label, tone: TONES.find((tone) => tone === status?.tone) ?? "neutral" } : null,
    version: typeof version === "number" && Number.isFinite(version) && version >= 0 ? Math.floor(version) : 0,
    fields: listOf(object.fields)
      .map((field) => ({ label: cleanText(asFields(field)?.label), value: cleanText(asFields(field)?.value) }))
      .filter((field) => field.label !== ""),
    primary: readActions(actions?.primary, WORK_OBJECT_CAPS.primary),
    overflow: readActions(actions?.overflow, WORK_OBJECT_CAPS.overflow),
    refreshable: object.is_refreshable !== false,
  });
}

/** The newer copy of the same object. */
export function mergeWorkObject(old: WorkObject | null | undefined, fresh: WorkObject): WorkObject {
  if (!old) return fresh;
  const isSame = old.ref.type === fresh.ref.type && old.ref.id === fresh.ref.id;
  return isSame && fresh.version >= old.version ? fresh : old;
}
