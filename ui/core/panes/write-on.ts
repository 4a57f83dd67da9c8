/**
 * Puts the focus where one writes on once something at this place is done: the message box of the thread, the channel or
 * the chat that it stands in. False where there is none.
 */
export function writeOn(from: Element | null): boolean {
  for (let place = from; place; place = place.matches('main, [role="dialog"]') ? null : place.parentElement) {
    const box = place.querySelector<HTMLElement>(".composer textarea:enabled");
    if (!box) continue;
    box.focus({ preventScroll: true });
    return document.activeElement === box;
  }
  return false;
}

/** What was pressed to come to this screen needs no key, also where it was open before. Whoever goes by keyboard stays. */
export function writeHere(): void {
  if (!document.activeElement?.matches(":focus-visible")) writeOn(document.querySelector("main"));
}

/** For a button that goes away with what it does, and would take the keyboard along. */
export const thenWriteOn =
  <Given extends unknown[]>(act: (...given: Given) => void) =>
  (...given: Given): void => {
    writeOn(document.activeElement);
    act(...given);
  };

/** The frame around a message box is part of it to whoever presses there. */
export function writeOnFramePress(): void {
  document.addEventListener("mousedown", (event) => {
    const { target, button } = event;
    if (button !== 0 || !(target instanceof Element)) return;
    const frame = target.closest(".composer");
    const box = frame?.querySelector<HTMLElement>("textarea:enabled");
    if (!box) return;
    const control = target.closest("button, a, input, textarea, img, [role]");
    if (control && frame?.contains(control)) return;
    // It would take the focus away again.
    event.preventDefault();
    box.focus({ preventScroll: true });
  });
}
