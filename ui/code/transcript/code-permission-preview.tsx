/*
 * Turns the payload of a permission request into something the user can judge: a command, file
 * content, edits, a notebook cell or the plain input. The cases are tried in order and the first
 * that fits is drawn, so a payload that none of them fits draws nothing.
 */
import type { ReactNode } from "react";
import type { CodePermissionPayload } from "../session/permission-payload";
import type { CodePermissionKind } from "../session/session-state";
import { ClampedCodeBlock, CodeEditDiff } from "./code-blocks";
import { escapeInvisibleChars } from "./shown-text";

export interface CodePermissionPreviewProps {
  kind: CodePermissionKind | null;
  payload: CodePermissionPayload | null;
}

const Caption = ({ children }: { children: ReactNode }) => <p className="meta permit-cap">{children}</p>;

/** What would happen. An empty text counts as one: it may be all that is left of a file. */
export function CodePermissionPreview({ kind, payload }: CodePermissionPreviewProps) {
  if (!payload) return null;
  // An edit may come without a new text. The empty default still gives a full diff, with a bare
  // "+" for the new side.
  const { command, content, edits, oldString, newString = "", newSource, preview } = payload;
  // The fields are compared with undefined, because a truth test would skip empty texts. Unlike
  // file contents and edits, the command is not clamped, so no part of it waits behind a button.
  if (kind === "bash" && command !== undefined) {
    return (
      <>
        {payload.description && <div className="ask-text">{escapeInvisibleChars(payload.description)}</div>}
        <Caption>Exact command{payload.background && " (runs in the background)"}</Caption>
        <pre className="output code-text code-whole">{escapeInvisibleChars(command)}</pre>
      </>
    );
  }
  if (kind === "write" && content !== undefined) {
    return (
      <>
        <Caption>New file content ({payload.bytes ?? 0} bytes)</Caption>
        <ClampedCodeBlock text={content} tone="add" />
      </>
    );
  }
  // Comes before the single edit, so a payload with both shows the list. Two edits are captioned
  // "Change 1 of 2" and "Change 2 of 2".
  if (edits) {
    return edits.map((edit, index) => (
      <div key={index}>
        <Caption>
          Change {index + 1} of {edits.length}
          {edit.replaceAll && " (replaces every match)"}
        </Caption>
        <CodeEditDiff {...edit} />
      </div>
    ));
  }
  if (oldString !== undefined) {
    return (
      <>
        {payload.replaceAll && <Caption>Replaces every match</Caption>}
        <CodeEditDiff oldString={oldString} newString={newString} />
      </>
    );
  }
  if (newSource !== undefined) {
    return (
      <>
        <Caption>
          Notebook {escapeInvisibleChars(payload.editMode)}
          {payload.cellId && ` (cell ${escapeInvisibleChars(payload.cellId)})`}
        </Caption>
        <ClampedCodeBlock text={newSource} />
      </>
    );
  }
  // The last resort for tools without a view of their own.
  if (preview === undefined) return null;
  return (
    <>
      <Caption>Input</Caption>
      <ClampedCodeBlock text={preview} />
    </>
  );
}
