/** What the tools of a channel have in common. */
export { mergeContents } from "./merge-contents";
export type { Merged, TextKeeper, Writing } from "./save-text";
export { AddItem, Shelf, ShelfItem, type ShelfItemProps } from "./shelf";
export { ToolHead, type ToolHeadProps, ToolPage } from "./tool-page";
export { useChanges } from "./use-changes";
export { type TextDraft, useSavedText } from "./use-saved-text";
export { useToolFocus } from "./use-tool-focus";
