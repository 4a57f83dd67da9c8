export * from "./check-list";
export * from "./filter-bar";
export * from "./pager";
export { ShownPart } from "./shown-part";
export { nextSort, type Sort, type SortValue, sortRows } from "./sort-rows";
export * from "./table";
export { useRowFocus } from "./use-row-focus";
export { useShownPart } from "./use-shown-part";
export { type ShownRows, useShownRows } from "./use-shown-rows";
