/*
 * Builds a message's menu from a fixed table of groups and the current state. Entries without an
 * action or not offered are dropped first, then groups left empty, and what remains is flattened
 * into items with label, shortcut letter, disabled flag and separator. An entry can thus be
 * missing, or present but disabled, and the two are decided by different rules.
 */
import type { MenuItem } from "@core";
import {
  Bookmark,
  Copy,
  Forward,
  Link,
  ListPlus,
  type LucideIcon,
  Mail,
  MessageSquareReply,
  MessagesSquare,
  Pencil,
  Pin,
  SmilePlus,
  SquareCheck,
  Trash2,
  Workflow,
} from "lucide-react";
import { canRunAction, type MessageAction, type MessageRowActions } from "./message-row-actions";
import { shortcutHint } from "./message-shortcuts";

export interface MessageMenuState {
  isSaved: boolean;
  pinLabel: string;
  /** False until the message is stored: what needs its id is then disabled. */
  canCopyLink: boolean;
  /**
   * Hides the item when false, as canDelete and canCreateTask do for theirs; canCopyLink only
   * disables.
   */
  canEdit: boolean;
  canDelete: boolean;
  /** The message is the user's own. */
  isOwnDelete: boolean;
  canCreateTask: boolean;
  actions: MessageRowActions;
}

interface MenuEntry {
  key: string;
  /**
   * Links the entry to its handler, its shortcut letter and the rule for unsent messages, so all
   * three follow from this one name.
   */
  action: MessageAction;
  icon: LucideIcon;
  /**
   * A function where the wording depends on the state, such as a saved message that offers its
   * removal.
   */
  label: string | ((state: MessageMenuState) => string);
  /**
   * Without it, the presence of the action alone decides.
   */
  isOffered?: (state: MessageMenuState) => boolean;
  danger?: boolean;
}

/**
 * The order here is the order on screen, and each inner array is a group that may get a line above
 * it.
 */
const MENU_GROUPS: readonly (readonly MenuEntry[])[] = [
  [
    { key: "react", action: "addReaction", icon: SmilePlus, label: "Add reaction..." },
    { key: "reply", action: "reply", icon: MessageSquareReply, label: "Reply in thread" },
    { key: "forward", action: "forward", icon: Forward, label: "Forward message..." },
    {
      key: "save",
      action: "save",
      icon: Bookmark,
      label: ({ isSaved }) => (isSaved ? "Remove from saved" : "Save for later"),
    },
  ],
  [{ key: "unread", action: "markUnread", icon: Mail, label: "Mark unread from here" }],
  [
    { key: "link", action: "copyLink", icon: Link, label: "Copy link" },
    { key: "text", action: "copyText", icon: Copy, label: "Copy message" },
  ],
  [
    { key: "pin", action: "pin", icon: Pin, label: ({ pinLabel }) => pinLabel },
    { key: "edit", action: "edit", icon: Pencil, label: "Edit message", isOffered: ({ canEdit }) => canEdit },
    { key: "list", action: "saveToList", icon: ListPlus, label: "Save to list..." },
    {
      key: "task",
      action: "createTask",
      icon: SquareCheck,
      label: "Create task",
      isOffered: ({ canCreateTask }) => canCreateTask,
    },
    {
      key: "task-room",
      action: "createTaskRoom",
      icon: MessagesSquare,
      label: "Create task room",
      isOffered: ({ canCreateTask }) => canCreateTask,
    },
    { key: "automate", action: "automateEvent", icon: Workflow, label: "Automate this event..." },
  ],
  [
    {
      key: "delete",
      action: "remove",
      icon: Trash2,
      label: ({ isOwnDelete }) => (isOwnDelete ? "Delete message..." : "Delete message (admin)..."),
      isOffered: ({ canDelete }) => canDelete,
      danger: true,
    },
  ],
];

/** The menu of a message: groups parted by lines, none of them empty. */
export function messageMenuItems(state: MessageMenuState): MenuItem[] {
  // canCopyLink stands for "is sent" for all items below, not just for the link.
  const { actions, canCopyLink } = state;
  // The action itself is tested too: without markUnread the second group becomes an empty array,
  // which is still in the list at this point.
  const groups = MENU_GROUPS.map((group) =>
    group.filter(({ action, isOffered }) => actions[action] && (isOffered?.(state) ?? true)),
  );
  // Empty groups must go before the index is taken, since at > 0 decides on the line. Without the
  // "unread" group, "link" moves from group 2 to group 1 and still gets its line, while the first
  // group shown never has one. With canCopyLink false, "pin" is disabled but "forward" is not.
  return groups
    .filter((group) => group.length > 0)
    .flatMap((group, at) =>
      group.map(({ key, action, icon, label, danger }, index) => ({
        key,
        label: typeof label === "string" ? label : label(state),
        icon,
        danger,
        hint: shortcutHint(action),
        disabled: !canRunAction(action, canCopyLink),
        separatorBefore: at > 0 && index === 0,
        onSelect: actions[action],
      })),
    );
}
