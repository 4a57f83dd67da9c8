import type { ReactNode } from "react";
import { Busy } from "../look";
import { Skin } from "./skin";

/** Set by `preload.js`, whose frame stands until the first screen does. */
const start = document.documentElement.dataset;

/** From now on a screen that is awaited shows a spinner alone. */
export const endStart = (): void => void delete start["starts"];

/** Whether the main screen is the first one, and not there yet. */
export const isMainScreenComing = (): boolean => start["starts"] !== undefined;

/** Stands in for a whole screen until it can be shown. */
export function PageSpinner({ children }: { children?: ReactNode }) {
  const spinner = (
    <div className="page-spinner">
      <Busy size="lg" label={children ? undefined : "Loading"} />
      {children}
    </div>
  );
  if (!isMainScreenComing()) return <Skin as="main">{spinner}</Skin>;
  return (
    <Skin className="shell">
      <div className="rail" />
      <div className="topbar" />
      <div className="sidebar" />
      <main className="screen">{spinner}</main>
    </Skin>
  );
}
