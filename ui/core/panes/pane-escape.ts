/** Where Escape belongs to what the user is typing in or choosing from. */
export const EDITABLE_FOCUS_SELECTOR = [
  "input",
  "textarea",
  "select",
  '[contenteditable="true"]',
  '[role="combobox"]',
  '[role="listbox"]',
  '[role="menu"]',
  '[role="dialog"]',
].join();

type PaneKeyEvent = Pick<KeyboardEvent, "key" | "defaultPrevented" | "isComposing" | "keyCode" | "target">;

/** Whether a press of Escape closes the side pane that it was made in. */
export function isPaneEscape({ key, defaultPrevented, isComposing, keyCode, target }: PaneKeyEvent): boolean {
  if (key !== "Escape" || defaultPrevented || isComposing || keyCode === 229) return false;
  return !(target instanceof Element && target.closest(EDITABLE_FOCUS_SELECTOR));
}
