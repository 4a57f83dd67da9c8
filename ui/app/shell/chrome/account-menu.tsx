/*
 * Builds the account menu: a header with the user's avatar, name and email, and rows that each
 * call one of the given actions. The rows come from a function of their own, so they can be had
 * without the menu around them. Placement and the remaining menu props pass through to the shared
 * Menu.
 */
import { Avatar, commandKeys, Menu, type MenuItem, type MenuProps } from "@core";
import type { UserData } from "@shared/bridge";
import { Bell, Bookmark, KeyRound, LogOut, Settings, SquareTerminal } from "lucide-react";

export interface AccountActions {
  onPreferences: () => void;
  onNotifications: () => void;
  onSetPassword: () => void;
  onClaudeCodeKeys: () => void;
  /**
   * The one action that may be left out; without it the "Later" row is not there at all.
   */
  onLater?: () => void;
  onLogout: () => void;
}

/** The menu's rows. */
export function AccountMenuItems(actions: AccountActions): MenuItem[] {
  const { onPreferences, onNotifications, onSetPassword, onClaudeCodeKeys, onLater, onLogout } = actions;
  // A plain function that returns data, despite its capital letter: AccountMenu calls it rather
  // than rendering it. The keys must stay distinct, as they tell the rows apart.
  return [
    { key: "preferences", label: "Preferences", icon: Settings, hint: commandKeys(","), onSelect: onPreferences },
    { key: "notifications", label: "Notification settings", icon: Bell, onSelect: onNotifications },
    { key: "password", label: "Set password", icon: KeyRound, onSelect: onSetPassword },
    { key: "claude-code", label: "Claude Code access", icon: SquareTerminal, onSelect: onClaudeCodeKeys },
    ...(onLater ? [{ key: "later", label: "Later", icon: Bookmark, onSelect: onLater }] : []),
    { key: "log-out", label: "Log out", icon: LogOut, danger: true, separatorBefore: true, onSelect: onLogout },
  ];
}

/**
 * Label, header and items are set by this component, so the type keeps callers from passing them.
 */
export interface AccountMenuProps extends Omit<MenuProps, "label" | "header" | "items"> {
  user: Pick<UserData, "id" | "name" | "email">;
  actions: AccountActions;
}

export function AccountMenu(props: AccountMenuProps) {
  // The two defaults apply only when the caller leaves the prop out or undefined. In the JSX
  // below, header and items stand after the spread, so nothing in the rest can replace them. The
  // avatar goes by the user's id, or by the email when the id is empty.
  const { user, actions, placement = "right-end", ignoreSelector = ".rail-avatar", ...menu } = props;
  return (
    <Menu
      label="Account"
      placement={placement}
      ignoreSelector={ignoreSelector}
      {...menu}
      header={
        <div className="account-head">
          <Avatar id={user.id || user.email} name={user.name} />
          <span className="who">
            <span className="cut strong">{user.name}</span>
            {user.email && <span className="cut meta">{user.email}</span>}
          </span>
        </div>
      }
      items={AccountMenuItems(actions)}
    />
  );
}
