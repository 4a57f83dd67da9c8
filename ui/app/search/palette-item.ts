import type { LucideIcon } from "lucide-react";

/** One thing that the user can do or open from anywhere. */
export interface PaletteItem {
  id: string;
  label: string;
  hint?: string;
  /** What else people may type when they look for it; never shown. */
  words?: string;
  group: "Pages" | "Commands" | "Channels";
  icon: LucideIcon;
  run: () => void;
}

export const textOfPaletteItem = ({ label, hint = "", words = "" }: PaletteItem): string => `${label} ${hint} ${words}`;
