/*
 * Turns the state of one conversation into a menu at a given point of the page. Labels and icons
 * follow `pinned` and `unread`, and each item calls one callback, so the work is left to whoever
 * opened the menu. Archiving and deleting stand apart behind separators, and only deleting is
 * marked as dangerous.
 */
import { Menu, type MenuItem, ROW_MENU_TRIGGER } from "@core";
import { Archive, Copy, Mail, MailOpen, Pencil, Pin, PinOff, Trash2 } from "lucide-react";

export interface ConversationMenuProps {
  x: number;
  y: number;
  pinned: boolean;
  unread: boolean;
  onRename: () => void;
  onTogglePin: () => void;
  /** Absent where the engine does not keep what was read. */
  onToggleRead?: () => void;
  onCopyId: () => void;
  onArchive: () => void;
  onDelete: () => void;
  onClose: () => void;
  returnFocusTo?: HTMLElement | null;
}

export function ConversationMenu(props: ConversationMenuProps) {
  const { x, y, pinned, unread, onToggleRead, onClose, returnFocusTo } = props;
  // The read entry is spread in from an array of one or none, so without `onToggleRead` it is
  // simply not there. While `unread` is true it offers "Mark as read".
  const items: MenuItem[] = [
    { key: "rename", label: "Rename", icon: Pencil, onSelect: props.onRename },
    { key: "pin", label: pinned ? "Unpin" : "Pin", icon: pinned ? PinOff : Pin, onSelect: props.onTogglePin },
    ...(onToggleRead
      ? [
          {
            key: "read",
            label: unread ? "Mark as read" : "Mark as unread",
            icon: unread ? MailOpen : Mail,
            onSelect: onToggleRead,
          },
        ]
      : []),
    { key: "copy", label: "Copy conversation ID", icon: Copy, onSelect: props.onCopyId },
    { key: "archive", label: "Archive", icon: Archive, separatorBefore: true, onSelect: props.onArchive },
    { key: "delete", label: "Delete", icon: Trash2, danger: true, separatorBefore: true, onSelect: props.onDelete },
  ];
  return (
    <Menu
      label="Conversation actions"
      anchor={{ x, y }}
      returnFocusTo={returnFocusTo}
      ignoreSelector={ROW_MENU_TRIGGER}
      items={items}
      onClose={onClose}
    />
  );
}
