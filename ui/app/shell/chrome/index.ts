import "./chrome.css";

export { type AccountActions, AccountMenu, type AccountMenuProps } from "./account-menu";
export { AppsMenu, type AppsMenuProps } from "./apps-menu";
export { LiveRegion } from "./live-region";
export { openPalette } from "./open-palette";
export { Rail, type RailArea, type RailProps } from "./rail";
export { SidebarFilterMenu, type SidebarFilterMenuProps } from "./sidebar-filter-menu";
export { TopBar, type TopBarProps } from "./top-bar";
export { type PreferencesHotkey, usePreferencesHotkey } from "./use-preferences-hotkey";
