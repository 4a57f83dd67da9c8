import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";

/** What an app's panel gets from the page that it stands on. */
export interface AppPanelProps {
  icon: LucideIcon;
  /** What the app adds to the bar. */
  children?: ReactNode;
}
