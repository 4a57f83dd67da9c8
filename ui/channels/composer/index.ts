export type { MessageComposerProps } from "./composer-props";
export { keptName } from "./kept-images";
export { MessageComposer } from "./message-composer";
export type { PendingImage } from "./pending-image";
