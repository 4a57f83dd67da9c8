/*
 * Checks that a letter which nobody clicked is reported as read. The first call to the host loads
 * the folder, the second reports the reading.
 */
import type { MailboxRequest } from "@shared/bridge";
import { render, screen, waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";

const letter = { id: "m1", from: "otto@field.example", to: "me@field.example", subject: "Frost", text: "At 03:00." };
const mailboxRest = vi.fn(async (_: MailboxRequest) => ({
  ok: true as const,
  status: 200,
  data: { messages: [letter] },
}));
installFakeHost({ mailboxRest });
const { MailFolderView } = await import("./mail-folder-view");

it("counts a letter as read that stood open by itself for a moment", async () => {
  // Without real layout the width would be 0; at 1200 the letter is shown without a click.
  vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(1200);
  render(<MailFolderView address="me@field.example" folder="in" />);
  await screen.findByText("At 03:00.");
  expect(mailboxRest).toHaveBeenCalledTimes(1);
  // Reading counts after 1000 ms, which is also the usual limit of `waitFor`, hence the longer
  // one.
  await waitFor(() => expect(mailboxRest).toHaveBeenCalledTimes(2), { timeout: 5000 });
  expect(mailboxRest.mock.lastCall).toMatchObject([{ path: "/read", body: { id: "m1" } }]);
});
