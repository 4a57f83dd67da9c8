/*
 * Gives panes a shared look for waiting and for failure with a retry button; the remaining props,
 * the test id among them, go to the outer element.
 */
import { Busy, FailedState } from "@core";
import type { ReactNode } from "react";

export interface PaneStateProps {
  children: ReactNode;
  "data-testid": string;
}

export const PaneLoading = ({ children, ...rest }: PaneStateProps) => (
  <p className="pref pref-loading" role="status" {...rest}>
    <Busy />
    {children}
  </p>
);

export const PaneUnavailable = ({ onRetry, children, ...rest }: PaneStateProps & { onRetry: () => void }) => (
  <FailedState retryLabel="Try again" onRetry={onRetry} {...rest}>
    {children}
  </FailedState>
);
