import type { UnsentMessage } from "@shared/bridge";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, test, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { setChannelOnScreen } = await import("./channel-on-screen");
const { giveBackStranded } = await import("./stranded-messages");
const { tellOfRefused } = await import("./refused-elsewhere");
const { ToastHost } = await import("@core");

const unsent = (clientRequestId: string, content: string): UnsentMessage => ({
  ...{ clientRequestId, content, parentId: null, alsoSendToChannel: false, createdAt: "" },
  ...{ pictures: [], refused: false },
});

test("what was written in a channel that has closed to its author is theirs to copy, and only then forgotten", async () => {
  const user = userEvent.setup();
  const discardMessage = vi.fn(async () => ({ ok: true as const }));
  const waiting: { [slug: string]: UnsentMessage[] } = {
    open: [unsent("a", "on its way")],
    closed: [unsent("b", "The key is under the mat"), unsent("c", "Or was")],
  };
  installFakeHost({ getUnsentMessages: async (slug) => waiting[slug] ?? [], discardMessage });
  engine.answer(({ path }) => ({
    json: { channel: { status: "active", is_member: path.endsWith("closed") ? 0 : 1 } },
  }));

  await giveBackStranded("open");
  expect(screen.queryByRole("dialog")).toBeNull();

  localStorage.setItem("channel-draft:closed", "Or in");
  setChannelOnScreen("closed");
  void giveBackStranded("closed");
  void giveBackStranded("closed");
  const dialog = await screen.findByRole("dialog", { name: "3 messages were not sent" });
  expect(dialog.textContent).toContain("You are no longer a member of #closed.");
  expect(discardMessage).not.toHaveBeenCalled();
  await user.click(screen.getByRole("button", { name: "Copy text" }));
  await waitFor(() =>
    expect(discardMessage.mock.calls).toEqual([
      ["closed", "b"],
      ["closed", "c"],
    ]),
  );
  expect(await navigator.clipboard.readText()).toBe("The key is under the mat\n\nOr was\n\nOr in");
  expect(localStorage.getItem("channel-draft:closed")).toBeNull();
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("a message that the engine refuses is told of where its author is now, unless they see it or have taken it back", async () => {
  const waiting: { [slug: string]: UnsentMessage[] } = {
    seen: [{ ...unsent("a", "On screen"), refused: true }],
    left: [{ ...unsent("b", "Far too long"), refused: true }, unsent("c", "Still on its way")],
  };
  installFakeHost({ getUnsentMessages: async (slug) => waiting[slug] ?? [] });
  render(<ToastHost />);
  setChannelOnScreen("seen");
  const refuse = (slug: string, clientRequestId: string) =>
    tellOfRefused({ type: "command_ack", slug, clientRequestId, applied: false });
  refuse("seen", "a");
  refuse("left", "c");
  refuse("left", "taken back");
  refuse("left", "b");
  expect(await screen.findByText("“Far too long” was not sent.")).toBeTruthy();
  expect(screen.getAllByRole("button", { name: "Show" })).toHaveLength(1);
});
