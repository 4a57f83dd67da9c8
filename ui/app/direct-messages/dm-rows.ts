import { dateFormat, parseEngineTime, SHORT_DAY } from "@core";
import type { DirectMessage } from "../../channels";
import { directMessageName } from "../shell/model/channel-lists";

export interface DmFilter {
  search: string;
  unreadOnly: boolean;
}

const recencyOf = ({ last_message_at, created_at }: DirectMessage) => last_message_at || created_at || "";

/** The conversations to list, the latest first. */
export function visibleDms<T extends DirectMessage>(
  dms: readonly T[],
  unreads: Readonly<Record<string, number>>,
  { search, unreadOnly }: DmFilter,
): T[] {
  const wanted = search.trim().toLowerCase();
  return dms
    .filter((dm) => !unreadOnly || (unreads[dm.slug] ?? 0) > 0)
    .filter((dm) => directMessageName(dm).toLowerCase().includes(wanted))
    .sort((one, other) => {
      const [a, b] = [recencyOf(one), recencyOf(other)];
      return a === b ? 0 : a < b ? 1 : -1;
    });
}

const WEEKDAY = dateFormat("en-US", { weekday: "short" });
const DAY_MS = 24 * 60 * 60 * 1000;

const midnightOf = (time: Date) => new Date(time.getFullYear(), time.getMonth(), time.getDate()).getTime();

/** When the last message came, as short as it can be told. */
export function dmRowDateText(
  isoTime: string | null | undefined,
  formatTime: (time: string) => string,
  now: Date,
): string {
  const at = parseEngineTime(isoTime);
  if (!isoTime || at === null) return "";
  // Rounded, since a day in which the clocks change is longer or shorter.
  const days = Math.round((midnightOf(now) - midnightOf(new Date(at))) / DAY_MS);
  if (days <= 0) return formatTime(isoTime);
  if (days === 1) return "Yesterday";
  return (days < 7 ? WEEKDAY : SHORT_DAY).format(at);
}

/** The id of a conversation's row on the page. */
export const dmRowId = (id: string): string => `dms-opt-${id.replace(/[^A-Za-z0-9_-]/g, "_")}`;
