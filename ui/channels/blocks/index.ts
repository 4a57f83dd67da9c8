export { BlockKitView, type BlockKitViewProps } from "./block-kit-view";
export { ImageLightbox, type ImageLightboxProps } from "./image-lightbox";
export * from "./message-block";
export { parseBlockKit } from "./parse-block-kit";
export type { OpenTask } from "./task-link";
