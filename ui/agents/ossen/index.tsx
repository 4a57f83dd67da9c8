/*
 * Hands the view to latePart as a dynamic import with an empty busy screen, while the sidebar
 * section is a plain export.
 */
import { latePart } from "@core";

export const OssenView = latePart(
  () => import("./ossen-view").then((module) => module.OssenView),
  <main className="screen" aria-busy="true" />,
);

export { OssenSidebarSection, type OssenSidebarSectionProps } from "./ossen-sidebar-section";
export type { OssenViewProps } from "./ossen-view";
