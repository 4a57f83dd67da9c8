export { AppearancePanel, type AppearancePanelProps } from "./appearance-panel";
export type { PreferenceSectionId } from "./preference-sections";
export { PreferencesModal, type PreferencesModalProps } from "./preferences-modal";
