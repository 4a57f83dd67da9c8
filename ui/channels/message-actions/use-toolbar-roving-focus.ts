import { rovingTarget } from "@core";
import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef } from "react";

const buttonsIn = (element: Element): HTMLButtonElement[] => [
  ...element.querySelectorAll<HTMLButtonElement>("button:not([disabled])"),
];

/** The place of the button that an event came from; -1 when it came from elsewhere. */
const placeOf = (target: EventTarget, buttons: HTMLButtonElement[]): number =>
  target instanceof HTMLButtonElement ? buttons.indexOf(target) : -1;

function makeOnlyStop(buttons: HTMLButtonElement[], stop: Element | undefined): void {
  for (const button of buttons) button.tabIndex = button === stop ? 0 : -1;
}

/** Keyboard for a row of buttons: Tab stops at one of them, the arrows go on to the others. */
export function useToolbarRovingFocus<E extends HTMLElement>() {
  const toolbarRef = useRef<E>(null);

  // Buttons come, go and become disabled from one render to the next.
  useLayoutEffect(() => {
    if (!toolbarRef.current) return;
    const buttons = buttonsIn(toolbarRef.current);
    makeOnlyStop(buttons, buttons.find((button) => button.getAttribute("tabindex") === "0") ?? buttons[0]);
  });

  const onFocus = ({ currentTarget, target }: FocusEvent<E>) => {
    const buttons = buttonsIn(currentTarget);
    const place = placeOf(target, buttons);
    if (place >= 0) makeOnlyStop(buttons, buttons[place]);
  };
  const onKeyDown = (event: KeyboardEvent<E>) => {
    const buttons = buttonsIn(event.currentTarget);
    const index = placeOf(event.target, buttons);
    const next = index < 0 ? null : rovingTarget(event.key, index, Array(buttons.length).fill(false), "both");
    if (next === null) return;
    event.preventDefault();
    makeOnlyStop(buttons, buttons[next]);
    buttons[next]?.focus();
  };
  return { toolbarRef, onFocus, onKeyDown };
}
