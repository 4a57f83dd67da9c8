import type { ChannelMember, MessageAttachment } from "../record";
import type { TaskChoices } from "./use-task-preparation";

/** What floats at a row's toolbar. */
export interface RowPopup {
  kind: "menu" | "more" | "picker";
  anchor: Element;
}

/** What a row opens over the whole window. */
export type RowDialog =
  | { kind: "delete" | "forward" | "saveToList" | "automate" }
  | { kind: "createTask"; choices: TaskChoices }
  | { kind: "image"; file: MessageAttachment }
  | { kind: "profile"; member: ChannelMember; anchor: DOMRect };

/** The button that the reaction picker belongs to, else the row itself. */
export function pickerAnchor(row: HTMLElement): Element {
  const focused = document.activeElement;
  if (focused instanceof HTMLButtonElement && row.contains(focused)) return focused;
  return row.querySelector('button[aria-label="Add reaction"]') ?? row;
}
