/*
 * Checks that the dialog for a new channel keeps its unsent name and private choice across a
 * remount, and that Cancel throws them away.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { CreateChannelModal } from "./create-channel-modal";

it("is still to be private when what was written is there again after the program ended", async () => {
  const open = () => render(<CreateChannelModal onClose={() => undefined} onCreated={() => undefined} />);
  const isPrivate = () => screen.getByRole<HTMLInputElement>("checkbox").checked;
  open();
  await userEvent.type(screen.getByLabelText("Channel name"), "salaries");
  await userEvent.click(screen.getByRole("checkbox"));
  // Unmounts without going through the dialog's close handler, so the kept texts are still there
  // for the next render.
  cleanup();
  open();
  expect(screen.getByLabelText("Channel name")).toHaveProperty("value", "salaries");
  expect(isPrivate()).toBe(true);
  await userEvent.click(screen.getByRole("button", { name: "Cancel" }));
  cleanup();
  open();
  expect(isPrivate()).toBe(false);
});
