/** A list's items, as all its views show and change them. */

export { ChangeNotes } from "./change-notes";
export { LIST_ITEMS } from "./change-store";
export { sendCell } from "./item-changes";
export type { WrittenValue } from "./kept-values";
export { isSameValue } from "./pending-changes";
export { type ListItems, useListItems } from "./use-list-items";
export { useNewItem } from "./use-new-item";
