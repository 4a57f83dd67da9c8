/*
 * Picks the one thing that lies over the shell: the preferences if they are open, otherwise what
 * `dialog` names. It holds no state of its own; opening and closing go through the setters it is
 * handed.
 */
import type { NewLookTweaks, SetTweak } from "@core";
import type { UserData } from "@shared/bridge";
import { AppearancePanel, type PreferenceSectionId, PreferencesModal } from "../../../personal";
import { ClaudeCodeAccessDialog, SetPasswordDialog } from "../../account";
import { NewDirectMessageDialog } from "../../sidebar";
import type { AccountActions, PreferencesHotkey } from "../chrome";
import { CreateChannelModal } from "../dialogs";
import type { NewLookModel } from "./use-new-look-model";

/**
 * The preferences are not among these names, because they are opened and closed by their own
 * switch.
 */
export type ShellDialog = "appearance" | "password" | "claude-code" | "create-channel" | "new-message";

export interface ShellDialogsProps {
  dialog: ShellDialog | null;
  setDialog: (dialog: ShellDialog | null) => void;
  model: NewLookModel;
  onSwitchClassic: () => void;
  look: { tweaks: NewLookTweaks; setTweak: SetTweak };
  user: UserData | null;
  account: AccountActions;
  preferences: PreferencesHotkey & { section: PreferenceSectionId; setSection: (section: PreferenceSectionId) => void };
}

/** What opens over the shell. One at a time. */
export function ShellDialogs(props: ShellDialogsProps) {
  const { dialog, setDialog, model, onSwitchClassic, look, user, account, preferences } = props;
  const { shell, lists } = model;
  const close = () => setDialog(null);

  if (preferences.open) {
    return (
      <PreferencesModal
        {...look}
        user={user}
        account={account}
        initialSection={preferences.section}
        onSection={preferences.setSection}
        returnFocusTo={preferences.trigger}
        onClose={() => {
          // Both switches are cleared: a dialog that was still set under the preferences would
          // otherwise appear as they close.
          preferences.closePrefs();
          close();
        }}
      />
    );
  }
  switch (dialog) {
    case "appearance":
      // onMore leads to account.onPreferences, which clears this dialog and opens the full
      // preferences in its place.
      return (
        <AppearancePanel {...look} onSwitchClassic={onSwitchClassic} onMore={account.onPreferences} onClose={close} />
      );
    case "password":
      return <SetPasswordDialog onClose={close} />;
    case "claude-code":
      return <ClaudeCodeAccessDialog onClose={close} />;
    case "create-channel":
      return (
        <CreateChannelModal
          onClose={close}
          onCreated={(channel) => {
            // The new channel is put into the loaded list by hand, without a reload, and before it
            // is opened.
            close();
            lists.channels.add(channel);
            shell.openChannel(channel);
          }}
        />
      );
    case "new-message":
      return (
        <NewDirectMessageDialog
          onClose={close}
          onSelected={(dm) => {
            // Same order as for a new channel, but with the list of direct messages.
            close();
            lists.dms.add(dm);
            shell.openChannel(dm);
          }}
        />
      );
    // The cases cover the whole type and there is no default, so a new ShellDialog name needs a
    // case of its own.
    case null:
      return null;
  }
}
