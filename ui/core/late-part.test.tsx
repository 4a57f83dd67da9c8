/*
 * Checks what a late part shows before, after and instead of its module. The loaders are plain
 * functions, so a test decides when a fetch succeeds or fails.
 */
import { render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { ErrorBoundary } from "./gate";
import { latePart } from "./late-part";

const Greeting = ({ name }: { name: string }) => `Hello ${name}`;

it("shows what stands in for a part until it is there, and a part that was fetched at once", async () => {
  const Late = latePart(async () => Greeting, "Wait");
  const first = render(<Late name="Ada" />);
  expect(first.container.textContent).toBe("Wait");
  expect(await screen.findByText("Hello Ada")).toBeTruthy();
  // The component is kept from the first fetch, so the second drawing starts with it and skips
  // "Wait".
  expect(render(<Late name="Ines" />).container.textContent).toBe("Hello Ines");
});

it("tells the boundary of a part that could not be fetched, and fetches it again when asked to", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  // A failed load leaves nothing kept, so the next drawing calls it again and gets the greeting.
  const load = vi.fn().mockRejectedValueOnce(new Error("gone")).mockResolvedValue(Greeting);
  const Late = latePart<{ name: string }>(load);
  render(
    <ErrorBoundary>
      <Late name="Ada" />
    </ErrorBoundary>,
  );
  (await screen.findByRole("button", { name: "Try again" })).click();
  expect(await screen.findByText("Hello Ada")).toBeTruthy();
  log.mockRestore();
});
