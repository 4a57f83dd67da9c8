/*
 * Puts changes into words for the notes: a member's name where the value is the id of one,
 * otherwise the text of the cell.
 */
import type { ChannelMember } from "../../../record";
import { cellText, memberOf } from "../record";
import type { Overtaken, Refused } from "./change-store";

/** Of people a cell holds the id. */
const wordsOf = (value: unknown, members: readonly ChannelMember[]): string =>
  memberOf(members, value)?.name ?? cellText(value);

export function nameOfRefused({ written }: Pick<Refused, "written">, members: readonly ChannelMember[] = []): string {
  if (!written) return "A deletion";
  // A boolean has no words worth quoting, so a ticked box is told as "A change".
  const words = typeof written.value === "boolean" ? "" : wordsOf(written.value, members);
  return words ? `“${words}”` : "A change";
}

export const nameOfOvertaken = ({ value }: Overtaken, members: readonly ChannelMember[]): string => {
  const words = wordsOf(value, members);
  // No words here means that the other person had emptied the cell.
  return words ? `“${words}”` : "nothing";
};
