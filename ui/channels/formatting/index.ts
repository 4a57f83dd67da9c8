export { commitEdit } from "./commit-edit";
export * from "./format-text";
export * from "./formatting-toggle";
export * from "./formatting-toolbar";
export * from "./text-edit";
export * from "./use-formatting-commands";
