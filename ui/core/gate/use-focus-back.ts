import { useEffect, useRef } from "react";

/** A button that is off while its action runs drops the focus. It gets it back when the action has failed. */
export function useFocusBack(running: boolean): void {
  const pressed = useRef<Element | null>(null);
  if (running) pressed.current ??= document.activeElement;
  useEffect(() => {
    if (running) return;
    const button = pressed.current;
    pressed.current = null;
    if (button instanceof HTMLElement && document.activeElement === document.body) button.focus();
  }, [running]);
}
