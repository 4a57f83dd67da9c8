/**
 * The `ref` of what took the place of the button that was pressed to open it: the keyboard goes on there. The browser
 * notices only later that a button is hidden.
 */
export function takeLostFocus(element: HTMLElement | null): void {
  const { activeElement } = document;
  const isLost = activeElement === document.body || activeElement?.checkVisibility?.() === false;
  if (isLost) element?.focus({ preventScroll: true });
}
