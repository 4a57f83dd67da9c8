export { CreateChannelModal, type CreateChannelModalProps } from "./create-channel-modal";
export { openProjectSettings } from "./project-settings";
