export { ChannelMarkdown, type ChannelMarkdownProps } from "./channel-markdown";
export { looksLikeChannelSlug } from "./channel-slug";
export { type ImageLoad, imageLoadPolicy, isFirstPartyHost, parseWorkObjectLink } from "./link-policy";
export { SafeImage, type SafeImageProps } from "./safe-image";
export { SafeLink, type SafeLinkProps } from "./safe-link";
export { safeMarkdownComponents } from "./safe-markdown-components";
export { TaskChip, type TaskChipProps } from "./task-chip";
export { visibleText } from "./visible-text";
export { withoutOpenElement } from "./without-open-element";
