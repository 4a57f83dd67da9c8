/** Many desktops let it rest after this time. */
const REST_AFTER_MS = 10_000;

/** A caret that blinks is most of what a window does that nobody touches. It stands still until there is input again. */
export function restCaret(): void {
  let resting: Element | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const rest = () => {
    resting = document.activeElement;
    resting?.setAttribute("data-caret", "still");
  };
  const wake = () => {
    resting?.removeAttribute("data-caret");
    resting = null;
    clearTimeout(timer);
    timer = setTimeout(rest, REST_AFTER_MS);
  };
  for (const input of ["keydown", "pointerdown", "focusin"]) document.addEventListener(input, wake, true);
  wake();
}
