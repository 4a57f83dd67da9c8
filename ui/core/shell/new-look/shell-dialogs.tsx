/*
 * Chooses the one dialog that lies over the shell from two separate states: the preferences, which
 * have their own open flag, and `dialog`, which names one of the others or none. Dialogs close by
 * setting `dialog` to null, and those that yield a channel or a direct message also put it into
 * the lists and open it.
 */
import { ClaudeCodeAccessDialog, SetPasswordDialog } from "../../account";
import type { NewLookTweaks, SetTweak } from "../../look";
import { NewDirectMessageDialog } from "../../sidebar";
import type { PreferencesHotkey } from "../chrome";
import { AppearancePanel, CreateChannelModal, type PreferenceSection, PreferencesModal } from "../dialogs";
import type { NewLookModel } from "./use-new-look-model";

export type ShellDialog = "appearance" | "password" | "claude-code" | "create-channel" | "new-message";

export interface ShellDialogsProps {
  dialog: ShellDialog | null;
  setDialog: (dialog: ShellDialog | null) => void;
  model: NewLookModel;
  onSwitchClassic: () => void;
  look: { tweaks: NewLookTweaks; setTweak: SetTweak };
  preferences: PreferencesHotkey & { section: PreferenceSection };
}

/** What opens over the shell. One at a time. */
export function ShellDialogs({ dialog, setDialog, model, onSwitchClassic, look, preferences }: ShellDialogsProps) {
  const { shell, lists } = model;
  const close = () => setDialog(null);
  // The preferences must close as well: while they are open, the early return below hides whatever
  // `dialog` names.
  const openAppearance = () => {
    preferences.closePrefs();
    setDialog("appearance");
  };

  // Comes before the switch, so the preferences win over a `dialog` that is set at the same time.
  if (preferences.open) {
    const { section, closePrefs } = preferences;
    return <PreferencesModal initialSection={section} onClose={closePrefs} onAppearance={openAppearance} />;
  }
  switch (dialog) {
    case "appearance":
      return (
        <AppearancePanel
          {...look}
          onSwitchClassic={onSwitchClassic}
          onMore={() => {
            preferences.openPrefs();
            close();
          }}
          onClose={close}
        />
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
            close();
            // `add` puts the channel at the top of the list at once, without waiting for the next
            // load, and leaves the list as it is if the id is already there.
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
            close();
            lists.dms.add(dm);
            shell.openChannel(dm);
          }}
        />
      );
    case null:
      return null;
  }
}
