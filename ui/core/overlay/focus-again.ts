import { writeOn } from "../panes/write-on";

/** What had the focus before each dialog. */
export const openers = new WeakMap<Element, Element | null>();

/**
 * Gives the focus back to what had it; where that is gone meanwhile, the keyboard goes on in the message box, or at the head
 * of the screen.
 */
export function focusAgain(element: Element | null): void {
  // It stood in a dialog that this one took the place of, such as one that said that it loads.
  const gone = !element?.isConnected && element?.closest(".tq-layer-dialog");
  if (gone) focusAgain(openers.get(gone) ?? null);
  else if (element instanceof HTMLElement && element.isConnected && element !== document.body) {
    // The buttons of a row are there only while it is in hand.
    const row = element.closest<HTMLElement>(".row");
    for (const part of [element, row, element])
      if (document.activeElement !== element) part?.focus({ preventScroll: true });
  } else if (!writeOn(document.querySelector("main")))
    document.querySelector<HTMLElement>("main h1")?.focus({ preventScroll: true });
}
