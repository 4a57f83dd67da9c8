/*
 * Finds channels whose slug or name contains the typed text, ignoring case, and turns a channel
 * into a typeahead row.
 */
import { Hash, Lock } from "lucide-react";
import type { KnownChannel } from "../record";
import type { TypeaheadRow } from "./typeahead-row";

const LIMIT = 8;

/**
 * An empty query matches every channel, so the first eight come back in their given order.
 */
export function matchingChannels(channels: readonly KnownChannel[], query: string): KnownChannel[] {
  const wanted = query.toLowerCase();
  return channels
    .filter(({ slug, name }) => slug.toLowerCase().includes(wanted) || name.toLowerCase().includes(wanted))
    .slice(0, LIMIT);
}

export const channelRow = ({ slug, name, is_private }: KnownChannel): TypeaheadRow => ({
  key: slug,
  icon: is_private ? Lock : Hash,
  label: `#${slug}`,
  sub: name,
});
