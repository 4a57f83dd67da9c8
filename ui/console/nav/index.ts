export * from "./console-nav-groups";
export { ConsoleSidebar, type ConsoleSidebarProps } from "./console-sidebar";
export * from "./is-nav-item-active";
export * from "./merge-app-nav-items";
export { NavGroups, type NavGroupsProps } from "./nav-groups";
export * from "./use-proposed-bots-count";
