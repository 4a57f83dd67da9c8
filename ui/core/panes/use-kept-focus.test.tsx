import { act, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, it } from "vitest";
import { useKeptFocus } from "./use-kept-focus";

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
    meanwhile();
    await act(async () => run(false));
    return document.activeElement;
  };
  expect(await press(() => {})).toBe(pin);
  expect(await press(() => first?.focus())).toBe(first);
});
