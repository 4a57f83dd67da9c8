/*
 * Checks that the error boundary shows a fallback for a child that throws while drawing, and how
 * it gets back to the child: by the retry button, or by a change of `place`. One shared flag
 * decides whether the child throws, so each test sets it to what it needs.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { ErrorBoundary } from "./error-boundary";

let broken = true;

function Screen() {
  if (broken) throw new Error("no such field");
  return "The screen";
}

it("shows a fault in place of the screen, and the screen again once it can be drawn", async () => {
  // Keeps the expected error out of the test output and records what the boundary logs.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  render(
    <ErrorBoundary>
      <Screen />
    </ErrorBoundary>,
  );
  expect(screen.getByText("Something went wrong.")).toBeTruthy();
  expect(log).toHaveBeenCalledWith("[ErrorBoundary]", expect.any(Error), expect.any(String));
  // Has to change before the click, because a retry draws the child again and would catch the same
  // fault.
  broken = false;
  await userEvent.click(screen.getByRole("button", { name: "Try again" }));
  expect(screen.getByText("The screen")).toBeTruthy();
  log.mockRestore();
});

it("takes only what it stands around, until something else is shown there", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  broken = true;
  const page = (place: string) => (
    <>
      The sidebar
      <ErrorBoundary place={place}>{place === "lists" ? <Screen /> : "The files"}</ErrorBoundary>
    </>
  );
  const { container, rerender } = render(page("lists"));
  expect(container.textContent).toMatch(/^The sidebar.*Something went wrong/);
  // The flag is still true here. The fault ends because `place` went from "lists" to "files",
  // without a press on the button.
  rerender(page("files"));
  expect(container.textContent).toBe("The sidebarThe files");
  log.mockRestore();
});
