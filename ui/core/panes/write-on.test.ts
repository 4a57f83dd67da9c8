/*
 * Dispatches mousedown on a message box's frame, on its controls and beside it, and checks both
 * where the focus is and whether the default was prevented.
 */
import { expect, it } from "vitest";
import { writeOnFramePress } from "./write-on";

it("a press on a message box's frame leads into the box, and one on its buttons doesn't", () => {
  writeOnFramePress();
  document.body.innerHTML = `<main role="main"><div class="composer"><textarea></textarea>
    <div class="composer-bar"><button>Send</button></div></div><p>Else</p></main>`;
  const press = (selector: string) => {
    // Each press starts from the body, so that focus left by the one before can't pass for a
    // result.
    (document.activeElement as HTMLElement).blur();
    const event = new MouseEvent("mousedown", { bubbles: true, cancelable: true });
    document.querySelector(selector)?.dispatchEvent(event);
    return [document.activeElement?.tagName, event.defaultPrevented];
  };
  expect(press(".composer")).toEqual(["TEXTAREA", true]);
  expect(press(".composer-bar")).toEqual(["TEXTAREA", true]);
  // A dispatched mousedown moves no focus by itself, so even the textarea leaves it on the body.
  for (const elsewhere of ["button", "textarea", "p"]) expect(press(elsewhere)).toEqual(["BODY", false]);
});
