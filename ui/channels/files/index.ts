export { BookmarksTab, type BookmarksTabProps } from "./bookmarks-tab";
export * from "./channel-collection";
export * from "./channel-files";
export * from "./channel-links";
export * from "./engine-dates";
export { FilesTab, type FilesTabProps } from "./files-tab";
export * from "./message-title-line";
export { PinsTab, type PinsTabProps } from "./pins-tab";
