import { type FocusHeir, useKeptFocus } from "@core";

/** After a form in the page has closed, the keyboard goes on at the button that opened it: the last one of the head. */
const opener: FocusHeir = ([around]) =>
  around?.classList.contains("tool-page") ? around.querySelector<HTMLElement>("header > button:last-of-type") : null;

/** For the `ref` of a `ToolPage`: when what has the focus goes, something near it takes it. */
export const useToolFocus = () => useKeptFocus<HTMLDivElement>(opener);
