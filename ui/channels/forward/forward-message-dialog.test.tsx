/*
 * Drives the forward dialog through its search field, against a fake engine for the lists and a
 * fake host for the sending. The test chooses a channel with the mouse, hides it by searching, and
 * then chooses and sends with keys alone. One call for "orders" at the end proves that the hidden
 * choice was not used.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const sendMessage = vi.fn(async () => ({ ok: false, queued: true }));
installFakeHost({ sendMessage });
/**
 * Imported only now, since a static import would run before the engine's address and the host are
 * in place.
 */
const { ForwardMessageDialog } = await import("./forward-message-dialog");
afterAll(engine.stop);

it("goes by the keyboard alone, and never to a place that the search has hidden", async () => {
  const channels = ["office", "orders", "firmware"].map((name) => ({ id: name, slug: name, name }));
  engine.answer(({ path }) => ({ json: path.startsWith("/api/dms") ? { dms: [] } : { channels } }));
  // The dialog scrolls to the chosen row, and a test DOM may lack this method. One that exists is
  // kept.
  Element.prototype.scrollIntoView ??= () => undefined;
  const user = userEvent.setup();
  render(
    <ForwardMessageDialog
      message={{ id: "m1", content: "Hello", authorName: "Ines" }}
      sourceChannelSlug="office"
      onClose={() => undefined}
    />,
  );
  await user.click(await screen.findByRole("button", { name: "firmware" }));
  await user.type(screen.getByRole("searchbox"), "o");
  // The search is now "of", which only "office" matches, so the chosen "firmware" is hidden and
  // the button is off.
  await user.keyboard("f");
  expect(screen.getByRole("button", { name: "Forward" })).toHaveProperty("disabled", true);
  // Back at "o", office and orders are found. The first Enter only chooses, since the earlier
  // choice is still hidden; the arrow goes on to orders, and the second Enter sends.
  await user.keyboard("{Backspace}{Enter}{ArrowDown}{Enter}");
  expect(await screen.findByText(/Forwarded to orders/)).toBeTruthy();
  expect(sendMessage).toHaveBeenCalledExactlyOnceWith(
    "orders",
    expect.any(String),
    null,
    undefined,
    expect.any(String),
  );
});
