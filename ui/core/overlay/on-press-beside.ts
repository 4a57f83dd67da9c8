import type { MouseEvent } from "react";

const isOnScrim = ({ target, currentTarget }: MouseEvent) => target === currentTarget;

/**
 * Closes a dialog when somebody presses beside it. The second press of a double click on what has opened it lands there,
 * too: that one is not meant so, and leaves the focus in the dialog.
 */
export const onPressBeside =
  (close: (event: MouseEvent) => void, isBeside = isOnScrim) =>
  (event: MouseEvent): void => {
    if (!isBeside(event)) return;
    if (event.detail > 1) event.preventDefault();
    else close(event);
  };
