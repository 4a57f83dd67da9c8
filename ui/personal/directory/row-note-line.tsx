/*
 * Shows a row's note as a paragraph, or nothing without one; errors are alerts, other tones a
 * status.
 */
import type { RowNote } from "./row-note";

const TONES: Record<RowNote["tone"], string> = { err: "tone-danger", info: "row-note", ok: "tone-ok" };

export const RowNoteLine = ({ note }: { note: RowNote | undefined }) =>
  note ? (
    <p className={TONES[note.tone]} role={note.tone === "err" ? "alert" : "status"}>
      {note.text}
    </p>
  ) : null;
