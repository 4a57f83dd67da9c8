import type { LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import { CONSOLE_PAGES } from "../pages";

export interface ConsoleNavItem {
  label: string;
  /** A route of the main window. */
  path: string;
  icon: LucideIcon;
  /** Only apps bring one. */
  badge?: string;
  /** A count that changes by itself. */
  Badge?: ComponentType;
  /** What else people may type when they look for it. */
  words?: string;
}

export interface ConsoleNavGroup {
  /** Empty for the first group, which stands without a heading. */
  title: string;
  items: readonly ConsoleNavItem[];
}

/** Where an administrator can go. The console's navigation and the search are made from it, with what apps add. */
export const CONSOLE_NAV_GROUPS: readonly ConsoleNavGroup[] = CONSOLE_PAGES.map(({ title, pages }) => ({
  title,
  items: pages.flatMap((page) => {
    const { title: label, path, icon, Badge, words } = page;
    // What nobody can look at yet, neither here nor in the activity, would only be counted up.
    const hasNumber = Badge && !("coming" in page && !page.inActivity);
    return icon ? [{ label, path, icon, ...(hasNumber && { Badge }), ...(words && { words }) }] : [];
  }),
}));
