import type { LucideIcon } from "lucide-react";

/** One thing that the user can do or open from anywhere. */
export interface PaletteItem {
  id: string;
  label: string;
  hint?: string;
  group: "Pages" | "Commands" | "Channels";
  icon: LucideIcon;
  run: () => void;
}
