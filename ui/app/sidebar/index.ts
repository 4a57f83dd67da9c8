import "./sidebar.css";

/** The sidebar's sections, and the screens that they open. */
export { AgentsSidebar, type AgentsSidebarProps } from "./agents/agents-sidebar";
export * from "./channels";
export * from "./drafts";
export * from "./new-message";
export * from "./projects";
export * from "./quick-links";
export { moveByArrows } from "./rows/move-by-arrows";
export { sectionHead } from "./rows/section-head";
export { type SidebarRowFacts, sidebarFilterSort } from "./rows/sidebar-filter-sort";
export { SidebarSectionHeader, type SidebarSectionHeaderProps } from "./rows/sidebar-section-header";
