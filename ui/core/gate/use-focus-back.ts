import { useEffect, useRef } from "react";

/** What is off while its action runs, or while a question about it is open, drops the focus. It gets it back afterwards. */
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
