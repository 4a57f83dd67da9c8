/*
 * Mounts small components around useKeptFocus and checks where document.activeElement ends up once
 * the focused button has been disabled, removed or blurred. State changes run inside an awaited
 * async act, so that the hook's mutation observer and its queued microtask have had their turn
 * before the focus is read.
 */
import { act, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, it } from "vitest";
import { useKeptFocus } from "./use-kept-focus";

/**
 * Region hands its setter out on each render, so that the test can disable and enable Pin from
 * outside.
 */
let run: (running: boolean) => void;

function Region() {
  const region = useKeptFocus<HTMLDivElement>();
  const [running, setRunning] = useState(false);
  run = setRunning;
  return (
    <div ref={region}>
      <button type="button">First</button>
      <button type="button" disabled={running}>
        Pin
      </button>
    </div>
  );
}

it("gives the focus back to a button that was disabled while its request ran, unless it went elsewhere", async () => {
  render(<Region />);
  const [first, pin] = ["First", "Pin"].map((name) => screen.getByRole("button", { name }));
  const press = async (meanwhile: () => void) => {
    pin?.focus();
    await act(async () => run(true));
    // Browsers do so by themselves.
    pin?.blur();
    // Runs while Pin is disabled and the body has the focus. Focusing First here makes First the
    // remembered element, so enabling Pin moves nothing.
    meanwhile();
    await act(async () => run(false));
    return document.activeElement;
  };
  expect(await press(() => {})).toBe(pin);
  expect(await press(() => first?.focus())).toBe(first);
});

function Pins() {
  const region = useKeptFocus<HTMLDivElement>();
  const [pins, setPins] = useState(["First", "Second"]);
  return (
    <>
      <button type="button" role="tab" id="pins">
        Pins
      </button>
      <div role="tabpanel" aria-labelledby="pins">
        <div ref={region}>
          {pins.map((pin) => (
            <button key={pin} type="button" onClick={() => setPins(pins.filter((other) => other !== pin))}>
              {pin}
            </button>
          ))}
        </div>
      </div>
    </>
  );
}

it("goes on at what is left of a list, and after the last entry at its tab", async () => {
  render(<Pins />);
  // After Second goes, First is the control left in the region. After First goes the region is
  // empty, and the panel's aria-labelledby leads to the tab.
  for (const [pressed, next] of [
    ["Second", "First"],
    ["First", "Pins"],
  ]) {
    const button = screen.getByRole("button", { name: pressed });
    button.focus();
    await act(async () => button.click());
    expect(document.activeElement?.textContent).toBe(next);
  }
});

it("takes no keys for what goes once its reader has pressed beside it: Space scrolls", async () => {
  render(<Pins />);
  const button = screen.getByRole("button", { name: "Second" });
  button.focus();
  // Awaited so that the microtask queued on focusout forgets the button while it is still
  // connected and enabled. The click then removes it without the hook looking for an heir.
  await act(async () => button.blur());
  await act(async () => button.click());
  expect(document.activeElement).toBe(document.body);
});
