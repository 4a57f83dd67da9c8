import type { SidebarPrefs } from "@core";

/** What filter and sort need to know of a row. */
export interface SidebarRowFacts {
  name: string;
  unread: number;
  pinned: boolean;
  active: boolean;
}

const NAMES = new Intl.Collator(undefined, { sensitivity: "base", numeric: true });

/** The rows to show, in order. What is open never disappears, and what is pinned comes first. */
export function sidebarFilterSort<T>(
  items: readonly T[],
  describe: (item: T) => SidebarRowFacts,
  { filter, sort }: SidebarPrefs,
): T[] {
  return items
    .map((item) => ({ item, facts: describe(item) }))
    .filter(({ facts }) => filter === "all" || facts.unread > 0 || facts.active)
    .sort(
      ({ facts: one }, { facts: other }) =>
        Number(other.pinned) - Number(one.pinned) || (sort === "alpha" ? NAMES.compare(one.name, other.name) : 0),
    )
    .map(({ item }) => item);
}
