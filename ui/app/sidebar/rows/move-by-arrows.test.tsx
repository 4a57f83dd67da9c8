/*
 * Presses real key sequences on rows drawn as the sidebar draws them and looks where the focus
 * ends up. The first test has the handler on the element around the rows; the second has a single
 * row without it and listens on the window.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { Row } from "../../../core/look";
import { moveByArrows } from "./move-by-arrows";

it("goes from line to line through all sections, past their small buttons, and leaves fields alone", async () => {
  const user = userEvent.setup();
  const open = () => undefined;
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: as the sidebar does
    <div onKeyDown={moveByArrows}>
      <button type="button" data-sec-key="channels">
        Channels
      </button>
      <Row label="frost" onClick={open} actions={<button type="button">Pin</button>} />
      <Row label={<input aria-label="Name" />} />
      <Row label="lab" onClick={open} />
    </div>,
  );
  const focused = () => document.activeElement?.textContent;
  screen.getByText("Channels").focus();
  // "frostPin" is the frost row itself: its text includes that of the button in it. The row with
  // the field is no line and is passed over, and a further ArrowDown on "lab" stays there, as
  // nothing wraps around.
  const steps: [string, string][] = [
    ["{ArrowDown}", "frostPin"],
    ["{ArrowDown}", "lab"],
    ["{ArrowDown}", "lab"],
    ["{Home}", "Channels"],
    ["{End}", "lab"],
    ["{ArrowUp}", "frostPin"],
  ];
  for (const [key, line] of steps) {
    await user.keyboard(key);
    expect(focused()).toBe(line);
  }
  screen.getByLabelText("Name").focus();
  await user.keyboard("{ArrowDown}");
  expect(document.activeElement).toBe(screen.getByLabelText("Name"));
});

it("leaves the keys of the window to it while a row's small button has the keyboard", async () => {
  const user = userEvent.setup();
  const [open, pin, hear] = [vi.fn(), vi.fn(), vi.fn()];
  const pinButton = (
    <button type="button" onClick={pin}>
      Pin
    </button>
  );
  render(<Row label="frost" onClick={open} actions={pinButton} />);
  screen.getByText("Pin").focus();
  window.addEventListener("keydown", hear);
  await user.keyboard("{Control>}k{/Control}{Enter}");
  window.removeEventListener("keydown", hear);
  // Control, k and Enter are three keydowns. Enter presses "Pin" once and does not open the row
  // around it.
  expect(hear).toHaveBeenCalledTimes(3);
  expect([pin, open].map((pressed) => pressed.mock.calls.length)).toEqual([1, 0]);
});
