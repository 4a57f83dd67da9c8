export { QuickLinks, type QuickLinksProps } from "./quick-links";
export * from "./scheduled-alerts";
