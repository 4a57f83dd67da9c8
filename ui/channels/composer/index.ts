export type { MessageComposerProps } from "./composer-props";
export { MessageComposer } from "./message-composer";
export type { PendingImage } from "./pending-image";
