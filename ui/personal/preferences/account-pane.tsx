/*
 * Shows who is signed in and offers the account actions. The pane does none of the work itself:
 * every button first calls `onBeforeAction` and then the matching callback from `actions`.
 */
import { Avatar, Button } from "@core";
import type { UserData } from "@shared/bridge";
import { PreferenceRow } from "./preference-controls";

export interface PreferenceAccountActions {
  onSetPassword: () => void;
  onClaudeCodeKeys: () => void;
  onLogout: () => void;
}

export interface AccountPaneProps {
  /**
   * Null or undefined drops the identity row, while the action rows stay. An empty `id` makes the
   * avatar fall back to the email.
   */
  user?: Pick<UserData, "id" | "name" | "email"> | null;
  actions: PreferenceAccountActions;
  /** Makes room for what the action opens. */
  onBeforeAction: () => void;
}

export function AccountPane({ user, actions, onBeforeAction }: AccountPaneProps) {
  // Builds a click handler and runs nothing during render. The order matters: room is made before
  // the action opens something. The action is called bare, without the click event or a `this`.
  const after = (action: () => void) => () => {
    onBeforeAction();
    action();
  };
  return (
    <>
      {user && (
        <div className="pref who">
          <Avatar id={user.id || user.email} name={user.name} />
          <div className="pref-text">
            <span className="cut strong">{user.name}</span>
            {user.email && <span className="cut meta">{user.email}</span>}
          </div>
        </div>
      )}
      <PreferenceRow label="Password" hint="Set or change the password for this account.">
        <Button onClick={after(actions.onSetPassword)}>Set password</Button>
      </PreferenceRow>
      <PreferenceRow label="Claude Code access" hint="Mint a personal key for Claude Code.">
        <Button onClick={after(actions.onClaudeCodeKeys)}>Manage access</Button>
      </PreferenceRow>
      <PreferenceRow label="Sign out" hint="Ends this session on this device.">
        <Button kind="danger" onClick={after(actions.onLogout)}>
          Log out
        </Button>
      </PreferenceRow>
    </>
  );
}
