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
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  render(
    <ErrorBoundary>
      <Screen />
    </ErrorBoundary>,
  );
  expect(screen.getByText("Something went wrong.")).toBeTruthy();
  expect(log).toHaveBeenCalledWith("[ErrorBoundary]", expect.any(Error), expect.any(String));
  broken = false;
  await userEvent.click(screen.getByRole("button", { name: "Try again" }));
  expect(screen.getByText("The screen")).toBeTruthy();
  log.mockRestore();
});
