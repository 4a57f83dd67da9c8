import { lazy, Suspense } from "react";
import type { OssenViewProps } from "./ossen-view";

const loadView = () => import("./ossen-view");
const LoadedView = lazy(async () => ({ default: (await loadView()).OssenView }));

/** Ossen's view. Its code comes when it is first shown. */
export const OssenView = (props: OssenViewProps) => (
  <Suspense fallback={<main className="screen" aria-busy="true" />}>
    <LoadedView {...props} />
  </Suspense>
);

export { OssenSidebarSection, type OssenSidebarSectionProps } from "./ossen-sidebar-section";
export type { OssenViewProps } from "./ossen-view";
