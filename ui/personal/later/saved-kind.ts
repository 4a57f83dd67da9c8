/*
 * Maps an item's kind to its label and icon; the Record type makes a kind without an entry a type
 * error.
 */
import type { SavedItemKind } from "@core";
import { type LucideIcon, MessageSquare, Play, Shield } from "lucide-react";

export const SAVED_KIND: Record<SavedItemKind, { label: string; icon: LucideIcon }> = {
  message: { label: "Message", icon: MessageSquare },
  run: { label: "Run", icon: Play },
  approval: { label: "Approval", icon: Shield },
};
