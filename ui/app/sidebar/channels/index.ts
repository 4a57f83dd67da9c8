export { ChannelContextMenu, type ChannelContextMenuOptions } from "./channel-context-menu";
export type { SidebarChannel } from "./channel-row";
export { ChannelSidebarList, type ChannelSidebarListProps } from "./channel-sidebar-list";
