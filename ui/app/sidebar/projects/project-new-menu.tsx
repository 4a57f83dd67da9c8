/*
 * Offers a new conversation and, where coding is enabled, a new coding session, in a menu at the
 * button that opened it.
 */
import { Menu } from "@core";
import { MessageSquarePlus, Terminal } from "lucide-react";

export interface ProjectNewMenuProps {
  anchor: HTMLElement;
  codeEnabled: boolean;
  onClose: () => void;
  onConversation: () => void;
  onSession: () => void;
}

/**
 * The ignored selector matches the plus buttons of the project rows, which open and close this
 * menu themselves.
 */
export const ProjectNewMenu = ({ anchor, codeEnabled, onClose, onConversation, onSession }: ProjectNewMenuProps) => (
  <Menu
    label="New in this project"
    anchor={anchor}
    returnFocusTo={anchor}
    ignoreSelector="[data-project-new]"
    onClose={onClose}
    items={[
      { key: "conversation", label: "New conversation", icon: MessageSquarePlus, onSelect: onConversation },
      ...(codeEnabled
        ? [{ key: "session", label: "New Claude Code session", icon: Terminal, onSelect: onSession }]
        : []),
    ]}
  />
);
