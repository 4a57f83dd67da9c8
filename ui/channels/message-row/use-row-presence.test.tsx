/*
 * Checks that rows hand the tools to one another, with small buttons as rows that say when they
 * are in hand.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { useRowPresence } from "./use-row-presence";

function Line({ name }: { name: string }) {
  const { isActive, handlers } = useRowPresence();
  return (
    <button type="button" {...handlers}>
      {name}
      {isActive && " in hand"}
    </button>
  );
}

it("one row is in hand at a time, whichever the pointer or the focus came to last", async () => {
  const user = userEvent.setup();
  render(["one", "two", "three"].map((name) => <Line key={name} name={name} />));
  // Collects the first word of each active line, so a second active row would show up as an extra
  // name.
  const inHand = () => screen.getAllByText(/in hand/).map((line) => line.textContent?.split(" ")[0]);
  await user.tab();
  expect(inHand()).toEqual(["one"]);
  await user.hover(screen.getByText("three"));
  expect(inHand()).toEqual(["three"]);
  await user.tab();
  expect(inHand()).toEqual(["two"]);
  // The pointer has rested on "three" since the hover; new coordinates make this a move, which
  // takes the row back from the focus.
  await user.pointer({ target: screen.getByText("three"), coords: { x: 9, y: 9 } });
  expect(inHand()).toEqual(["three"]);
});

it("a row that scrolls under the pointer takes nothing from the one with the focus", async () => {
  const user = userEvent.setup();
  render(["one", "two"].map((name) => <Line key={name} name={name} />));
  await user.tab();
  // Sends an enter without a move, as scrolling does.
  fireEvent.pointerEnter(screen.getByText("two"));
  expect(screen.getByText(/in hand/).textContent).toContain("one");
});
