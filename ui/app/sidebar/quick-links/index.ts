export { QuickLinks, type QuickLinksProps } from "./quick-links";
