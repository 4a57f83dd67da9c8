import type { LucideIcon } from "lucide-react";

/** One line of a list that opens while the user types. */
export interface TypeaheadRow {
  key: string;
  icon: LucideIcon;
  /** In place of the icon, whose row it is. */
  face?: { id: string; name: string; isAgent: boolean };
  label: string;
  /** The second line. */
  sub?: string;
  /** Stands at the right. */
  trailing?: string;
  title?: string;
}
