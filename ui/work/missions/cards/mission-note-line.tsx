/*
 * Shows the result of an action in the colour of its tone, as a status that screen readers
 * announce, with room for further content after the text.
 */
import { mergeClassNames } from "@core";
import type { ReactNode } from "react";
import type { MissionNote } from "../requests/mission-messages";

const TONES = { ok: "tone-ok", info: "meta", warn: "tone-attention", error: "tone-danger" };

/** What came of an action. */
export const MissionNoteLine = ({ note, children }: { note: MissionNote; children?: ReactNode }) => (
  <p className={mergeClassNames("mission-note", TONES[note.tone])} role="status">
    {note.text}
    {children}
  </p>
);
