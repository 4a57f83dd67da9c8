import { ConfirmDialog } from "../../overlay";

export type PreferenceSection = "appearance" | "messages" | "accessibility" | "notifications" | "keyboard" | "account";

export interface PreferencesModalProps {
  initialSection: PreferenceSection;
  onClose: () => void;
  /** Opens the quick panel, which has the look's main choices. */
  onAppearance: () => void;
}

const WHAT: Partial<Record<PreferenceSection, string>> = {
  notifications: "Here you will choose what notifies you. A channel's own bell does so already.",
};

/** Holds the place of the preferences, which this version does not have. */
export const PreferencesModal = ({ initialSection, onClose, onAppearance }: PreferencesModalProps) => (
  <ConfirmDialog
    open
    title="Preferences are not in this version yet"
    message={WHAT[initialSection] ?? "Theme, accent, density, corners and font are under Appearance."}
    confirmLabel="Open Appearance"
    cancelLabel="Close"
    onConfirm={onAppearance}
    onCancel={onClose}
  />
);
