const FOCUSABLE = [
  "a[href]",
  "button:not(:disabled)",
  "input:not(:disabled, [type=hidden])",
  "select:not(:disabled)",
  "textarea:not(:disabled)",
  "summary",
  '[contenteditable]:not([contenteditable="false"])',
  "[tabindex]",
].join();

/** Nothing hidden, inert or kept from assistive technology. */
const isReachable = (element: HTMLElement): boolean =>
  element.getAttribute("tabindex") !== "-1" &&
  !element.closest('[hidden], [aria-hidden="true"], [inert]') &&
  getComputedStyle(element).visibility !== "hidden" &&
  // A page without layout, as in unit tests, cannot tell.
  (element.checkVisibility?.() ?? getComputedStyle(element).display !== "none");

const candidatesIn = (container: HTMLElement) => [...container.querySelectorAll<HTMLElement>(FOCUSABLE)];

/** What Tab reaches inside a container. */
export const focusableIn = (container: HTMLElement): HTMLElement[] => candidatesIn(container).filter(isReachable);

/** The first of them. In a long form it takes a moment to look at all. */
export const firstFocusableIn = (container: HTMLElement): HTMLElement | undefined =>
  candidatesIn(container).find(isReachable);

/** Whether the focus came by keyboard. Where that cannot be told it counts as such. */
export function isFocusVisible(element: Element): boolean {
  try {
    return element.matches(":focus-visible");
  } catch {
    return true;
  }
}

/** Whether Escape is for the open list of a select, which the browser closes by itself. */
export const isInSelectList = (target: EventTarget | null) => target instanceof HTMLOptionElement;

/**
 * Where Tab goes where the browser would leave the container: from its ends, and from the container itself. A strict one
 * also brings back the focus from anything that Tab does not reach.
 */
export function wrappedTab(container: HTMLElement, back: boolean, strict = false): HTMLElement | null {
  const focusable = focusableIn(container);
  const focused = document.activeElement;
  const first = focusable[0] ?? container;
  const last = focusable.at(-1) ?? container;
  const astray = strict ? !focusable.some((element) => element === focused) : focused === container;
  if (astray) return back ? last : first;
  if (back) return focused === first ? last : null;
  return focused === last ? first : null;
}
