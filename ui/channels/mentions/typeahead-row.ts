import type { LucideIcon } from "lucide-react";

/** One line of a list that opens while the user types. */
export interface TypeaheadRow {
  key: string;
  icon: LucideIcon;
  label: string;
  /** The second line. */
  sub?: string;
  /** Stands at the right. */
  trailing?: string;
  title?: string;
}
