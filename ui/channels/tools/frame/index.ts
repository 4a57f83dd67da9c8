/** What the tools of a channel have in common. */
export { ToolHead, type ToolHeadProps, ToolPage } from "./tool-page";
export { useChanges } from "./use-changes";
