import { useEffect } from "react";
import { useLatest } from "../use-latest";
import { pushEscapeLayer } from "./escape-stack";

/** While something is open inside a pane or dialog, Escape closes that and not what is around it. */
export function useEscape(isOpen: boolean, close: () => void): void {
  const latest = useLatest(close);
  useEffect(() => (isOpen ? pushEscapeLayer("modal", () => latest.current()) : undefined), [isOpen]);
}
