export type { ChannelHeaderProps } from "./channel-bar";
export { ChannelHeader } from "./channel-header";
export { type ChannelTabKey, TAB_PANEL_ID, type TabBadges, tabId } from "./channel-tabs";
export * from "./code-slot";
