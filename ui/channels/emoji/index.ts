export { EmojiPopoverLayer, type EmojiPopoverLayerProps } from "./emoji-popover-layer";
export { CompactEmojiPicker } from "./lazy-compact-emoji-picker";
export * from "./recent-emoji";
export * from "./skin-tones";
