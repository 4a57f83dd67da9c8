/*
 * Reads the payload of a permission request, which arrives as an unknown value, into a typed
 * record. The fields are checked one by one, so a field of the wrong type does not spoil the
 * others. The reducer stores the result with the permission.
 */
import { listOf, numberOf, recordOf } from "@core";

export interface CodeEdit {
  oldString: string;
  newString: string;
  replaceAll: boolean;
}

/** What a tool call would do, as far as a card shows it. A field that is there counts, also an empty one. */
export interface CodePermissionPayload extends Partial<CodeEdit> {
  path?: string;
  truncated: boolean;
  command?: string;
  description?: string;
  background?: boolean;
  content?: string;
  bytes?: number;
  edits?: CodeEdit[];
  newSource?: string;
  editMode?: string;
  cellId?: string;
  preview?: string;
}

const wordsOf = (value: unknown) => (typeof value === "string" ? value : undefined);

/**
 * Missing strings become "", and only a real true turns replaceAll on: the string "true" counts as
 * false.
 */
function editOf(value: unknown): CodeEdit {
  const edit = recordOf(value);
  return {
    oldString: wordsOf(edit["oldString"]) ?? "",
    newString: wordsOf(edit["newString"]) ?? "",
    replaceAll: edit["replaceAll"] === true,
  };
}

/**
 * A single edit stands flat beside the other fields. It counts only when oldString is a string, so
 * an empty oldString with newString "x" is an edit, while newString alone is left out.
 */
export function readPermissionPayload(value: unknown): CodePermissionPayload | null {
  if (typeof value !== "object" || value === null) return null;
  const fields = recordOf(value);
  return {
    path: wordsOf(fields["path"]),
    truncated: fields["truncated"] === true,
    command: wordsOf(fields["command"]),
    description: wordsOf(fields["description"]),
    background: fields["background"] === true,
    content: wordsOf(fields["content"]),
    bytes: numberOf(fields["bytes"]),
    edits: Array.isArray(fields["edits"]) ? listOf(fields["edits"]).map(editOf) : undefined,
    ...(wordsOf(fields["oldString"]) !== undefined && editOf(fields)),
    newSource: wordsOf(fields["newSource"]),
    editMode: wordsOf(fields["editMode"]),
    cellId: wordsOf(fields["cellId"]),
    preview: wordsOf(fields["preview"]),
  };
}
