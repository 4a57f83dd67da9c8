import { rovingTarget } from "@core";
import {
  Accessibility,
  Bell,
  CircleUser,
  Keyboard,
  type LucideIcon,
  MessageSquare,
  Palette,
  ShieldCheck,
  Stamp,
} from "lucide-react";

export type PreferenceSectionId =
  | "appearance"
  | "messages"
  | "accessibility"
  | "notifications"
  | "keyboard"
  | "account"
  | "action-grants"
  | "agent-actions";

export interface PreferenceSection {
  id: PreferenceSectionId;
  label: string;
  /** Stands above the pane where the label alone would not do. */
  title?: string;
  icon: LucideIcon;
}

/** What everybody has. */
export const PREFERENCE_SECTIONS: readonly PreferenceSection[] = [
  { id: "appearance", label: "Appearance", icon: Palette },
  { id: "messages", label: "Messages", icon: MessageSquare },
  { id: "accessibility", label: "Accessibility", icon: Accessibility },
  { id: "notifications", label: "Notifications", icon: Bell },
  { id: "keyboard", label: "Keyboard", icon: Keyboard },
  { id: "account", label: "Account", icon: CircleUser },
];

export const ACTION_GRANTS_SECTION: PreferenceSection = { id: "action-grants", label: "Action grants", icon: Stamp };

export const AGENT_ACTIONS_SECTION: PreferenceSection = {
  id: "agent-actions",
  label: "Agent actions",
  title: "Workspace › Agent actions",
  icon: ShieldCheck,
};

const PERSONAL_IDS = PREFERENCE_SECTIONS.map(({ id }) => id);

/** The section that a key leads to from the current one; none for a key that does not move. */
export function nextSettingsSection(
  current: PreferenceSectionId,
  key: string,
  ids: readonly PreferenceSectionId[] = PERSONAL_IDS,
): PreferenceSectionId | undefined {
  const enabled = ids.map(() => false);
  const target = rovingTarget(key, ids.indexOf(current), enabled, "both");
  return target === null ? undefined : ids[target];
}
