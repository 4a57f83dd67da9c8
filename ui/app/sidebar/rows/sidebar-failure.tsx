import { LinkButton } from "@core";
import type { ReactNode } from "react";

export interface SidebarFailureProps {
  children: ReactNode;
  onRetry?: () => void;
}

/** Why something in a section did not work, in the lines of its rows. */
export const SidebarFailure = ({ children, onRetry }: SidebarFailureProps) => (
  <p className="side-failure" role="alert">
    {children} {onRetry && <LinkButton onClick={onRetry}>Retry</LinkButton>}
  </p>
);
