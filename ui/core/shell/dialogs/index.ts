export { AppearancePanel, type AppearancePanelProps } from "./appearance-panel";
export { CreateChannelModal, type CreateChannelModalProps } from "./create-channel-modal";
export { type PreferenceSection, PreferencesModal } from "./preferences-modal";
export { openProjectSettings } from "./project-settings";
