export { CreateChannelModal, type CreateChannelModalProps } from "./create-channel-modal";
export { openProjectSettings, ProjectSettings } from "./project-settings";
