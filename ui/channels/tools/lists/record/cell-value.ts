import { cutText, listOf, plainText, recordOf, textOf } from "@core";
import type { ChannelMember } from "../../../record";
import type { ListColumn, ListItem } from "./list-record";

/** `false` and 0 are values. */
export const isEmptyCellValue = (value: unknown): boolean =>
  value === undefined || value === null || value === "" || (Array.isArray(value) && value.length === 0);

const MOST_IN_A_LINE = 300;

/** As much of a text as stands where there is room for one line. The browser would lay out all of it. */
export const inALine = (text: string): string => cutText(text, MOST_IN_A_LINE);

/** The colours of options. */
export const SELECT_OPTION_TONES = ["blue", "green", "red", "yellow", "purple", "pink", "orange", "gray"] as const;
export type SelectOptionTone = (typeof SELECT_OPTION_TONES)[number];

export interface ListSelectOption {
  value: string;
  /** The value as it is shown. */
  label: string;
  color: SelectOptionTone;
}

const toneOf = (color: unknown): SelectOptionTone => SELECT_OPTION_TONES.find((tone) => tone === color) ?? "gray";

/** An option without a name, or a second one of the same, could not be told from another. */
export function selectOptions({ options }: Pick<ListColumn, "options">): ListSelectOption[] {
  const byValue = new Map<string, ListSelectOption>();
  for (const option of listOf(options)) {
    const { value, color } = recordOf(option);
    if (typeof value === "string" && value && !byValue.has(value)) {
      byValue.set(value, { value, label: inALine(value), color: toneOf(color) });
    }
  }
  return [...byValue.values()];
}

export const optionTone = (column: Pick<ListColumn, "options">, value: string): SelectOptionTone =>
  selectOptions(column).find((option) => option.value === value)?.color ?? "gray";

/** Between 0 and 5. */
export function ratingOf(value: unknown): number {
  const stars = typeof value === "string" ? Number.parseInt(value, 10) : value;
  return typeof stars === "number" && Number.isFinite(stars) ? Math.min(5, Math.max(0, Math.trunc(stars))) : 0;
}

export const RATINGS = [1, 2, 3, 4, 5];
export const ratingSymbol = (options: unknown): string => inALine(textOf(recordOf(options)["emoji"]) ?? "⭐");

export const linkValueUrl = (value: unknown): string | null =>
  typeof value === "string" ? value || null : (textOf(recordOf(value)["url"]) ?? null);

/** Whether an address names a picture by its ending. */
export const isImageUrl = (address: string | null): boolean =>
  /^https?:\/\/[^?#]*\.(png|jpe?g|gif|webp|avif|svg|bmp)([?#]|$)/i.test(address?.trim() ?? "");

export const linkLabel = (value: unknown): string => textOf(recordOf(value)["label"]) ?? linkValueUrl(value) ?? "";

const membersById = new WeakMap<readonly ChannelMember[], ReadonlyMap<unknown, ChannelMember>>();

/** A table asks for thousands of them, in a channel of thousands. */
export function memberOf(members: readonly ChannelMember[], id: unknown): ChannelMember | undefined {
  const known = membersById.get(members) ?? new Map(members.map((member) => [member.member_id, member]));
  membersById.set(members, known);
  return known.get(id);
}

export const memberName = (members: readonly ChannelMember[], id: unknown): string =>
  memberOf(members, id)?.name ?? plainText(id);

/** What can be read in a cell that holds text, a number, a date or a link. */
export const cellText = (value: unknown): string =>
  typeof value === "object" && !Array.isArray(value) ? linkLabel(value) : plainText(value);

export const primaryColumn = (columns: readonly ListColumn[]): ListColumn | undefined =>
  columns.find(({ isPrimary }) => isPrimary);

/** What an item is called where it stands alone. */
export function itemTitle({ fieldValues }: ListItem, columns: readonly ListColumn[]): string {
  const column = primaryColumn(columns);
  return (column && inALine(plainText(fieldValues[column.id]))) || "Untitled";
}

export const isByAgent = ({ createdByType }: ListItem): boolean => createdByType === "agent";
