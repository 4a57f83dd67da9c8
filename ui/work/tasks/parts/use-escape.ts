import { pushEscapeLayer } from "@core";
import { useEffect, useRef } from "react";

/** While something is open inside a pane, Escape closes that and not the pane. */
export function useEscape(isOpen: boolean, close: () => void): void {
  const latest = useRef(close);
  useEffect(() => {
    latest.current = close;
  });
  useEffect(() => (isOpen ? pushEscapeLayer("modal", () => latest.current()) : undefined), [isOpen]);
}
