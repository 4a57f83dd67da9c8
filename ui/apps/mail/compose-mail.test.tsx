/*
 * Follows a draft through three openings of the letter dialog: closed half-written, then refused
 * for its length and sent after a change, and at last found empty. `sent` gathers what reaches the
 * host, which shows that the refused letter did not get there.
 */
import { MAX_BODY_BYTES } from "@shared/mailbox";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";

const sent: unknown[] = [];
installFakeHost({
  async mailboxRest({ body }) {
    sent.push(body);
    return { ok: true, status: 200, data: {} };
  },
});
/**
 * Imported dynamically, because a static import would run before the fake host is installed.
 */
const { ComposeMail } = await import("./compose-mail");

/**
 * Opens the dialog and returns a function that waits for the call of `onClose` and then unmounts
 * it, as an owner would.
 */
function write() {
  const close = vi.fn();
  const { unmount } = render(<ComposeMail from="jonas@team.example" onClose={close} />);
  return async () => {
    await waitFor(() => expect(close).toHaveBeenCalled());
    unmount();
  };
}
const letter = () => screen.getByRole("textbox", { name: "Letter" });

it("keeps a letter until it is sent, also when its dialog is closed, and says how much of it is too much", async () => {
  const user = userEvent.setup();
  const closed = write();
  await user.type(screen.getByRole("textbox", { name: "To" }), "ines@team.example");
  await user.type(letter(), "Forty probes{Escape}");
  await closed();

  const sentAndClosed = write();
  expect(letter()).toHaveProperty("value", "Forty probes");
  // Set in one go, since typing so long a text key by key would take far too long.
  fireEvent.change(letter(), { target: { value: "a".repeat(MAX_BODY_BYTES) } });
  await user.click(screen.getByRole("button", { name: "Send" }));
  expect(await screen.findByText(/^The letter is too long by \d+ characters\.$/)).toBeTruthy();
  expect(sent).toEqual([]);
  fireEvent.change(letter(), { target: { value: "Fifty probes" } });
  await user.click(screen.getByRole("button", { name: "Send" }));
  await sentAndClosed();
  expect(sent).toMatchObject([{ text: "Fifty probes" }]);

  write();
  expect(letter()).toHaveProperty("value", "");
});
