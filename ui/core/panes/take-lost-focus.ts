/** The `ref` of what took the place of the button that was pressed to open it: the keyboard goes on there. */
export function takeLostFocus(element: HTMLElement | null): void {
  if (document.activeElement === document.body) element?.focus({ preventScroll: true });
}
