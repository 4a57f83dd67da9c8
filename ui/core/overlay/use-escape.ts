import { useEffect, useRef } from "react";
import { pushEscapeLayer } from "./escape-stack";

/** While something is open inside a pane or dialog, Escape closes that and not what is around it. */
export function useEscape(isOpen: boolean, close: () => void): void {
  const latest = useRef(close);
  useEffect(() => {
    latest.current = close;
  });
  useEffect(() => (isOpen ? pushEscapeLayer("modal", () => latest.current()) : undefined), [isOpen]);
}
