import { isRecord } from "@shared/is-record";
import { recordOf, textOf } from "../session";

export const SAVED_ITEM_KINDS = ["message", "run", "approval"] as const;
export type SavedItemKind = (typeof SAVED_ITEM_KINDS)[number];

export const SAVED_ITEM_STATUSES = ["in_progress", "archived", "done"] as const;
export type SavedItemStatus = (typeof SAVED_ITEM_STATUSES)[number];

const REF_MEMBERS = ["channelSlug", "messageId", "traceId", "approvalId"] as const;

/** Names the saved thing: a message by channel and id, a run by its trace, an approval by its id. */
export type SavedItemRef = Partial<Record<(typeof REF_MEMBERS)[number], string>>;

/** Something that the user has put aside for later. */
export interface SavedItem {
  id: string;
  kind: SavedItemKind;
  ref: SavedItemRef;
  savedAt: string;
  status: SavedItemStatus;
  note: string | null;
  /** Where it came from, in the engine's words. */
  source: { label: string; channelSlug?: string };
  preview: string;
}

function parseRef(value: unknown): SavedItemRef {
  const fields = recordOf(value);
  return Object.fromEntries(REF_MEMBERS.map((name) => [name, textOf(fields[name])]).filter(([, text]) => text));
}

/** Null for an entry that this program could not show or change. */
export function parseSavedItem(value: unknown): SavedItem | null {
  if (!isRecord(value)) return null;
  const [id, savedAt, note] = [textOf(value["id"]), textOf(value["savedAt"]), textOf(value["note"])];
  const kind = SAVED_ITEM_KINDS.find((known) => known === value["kind"]);
  const status = SAVED_ITEM_STATUSES.find((known) => known === value["status"]);
  if (!id || !savedAt || !kind || !status) return null;
  const source = recordOf(value["source"]);
  const channelSlug = textOf(source["channelSlug"]);
  return {
    id,
    kind,
    ref: parseRef(value["ref"]),
    savedAt,
    status,
    note: note?.trim() ? note : null,
    source: { label: textOf(source["label"]) ?? "Saved item", ...(channelSlug && { channelSlug }) },
    preview: textOf(value["preview"]) ?? "",
  };
}

const IDENTITY = { message: "messageId", run: "traceId", approval: "approvalId" } as const;

/** Tells whether an entry stands for this thing. */
export const savedItemMatcher =
  (kind: SavedItemKind, ref: SavedItemRef) =>
  (item: SavedItem): boolean =>
    item.kind === kind && item.ref[IDENTITY[kind]] === ref[IDENTITY[kind]];
