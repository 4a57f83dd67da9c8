/*
 * Runs the channel list against a fake engine and a fake host, and works it as a user would, by
 * keyboard, pointer and accessible names. `open` draws it with three channels: one with unread
 * messages, one that is muted and one that the user is not in. The tests share one engine, so each
 * answer is queued right before the step that uses it.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";
import { installFakeHost } from "../../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
// "quiet" is muted through the host's preferences, not through a prop of the list.
installFakeHost({
  getNotifPrefs: async () => [{ channel_slug: "quiet", muted: 1, mention_only: 0, channel_name: null, updated_at: 0 }],
});
/**
 * Imported only now, so that modules which read the engine's address or the host while loading
 * find both in place.
 */
const { ChannelSidebarList } = await import(".");
const { usePins } = await import("../../../core/stores");
const { ToastHost } = await import("../../../core/look");
afterAll(engine.stop);

/**
 * Only "public" sets `is_member`, to 0. The other two count as joined without it, as the menus
 * expected below show.
 */
const CHANNELS = [
  { id: "c1", slug: "frost", name: "frost", member_count: 14 },
  { id: "c2", slug: "quiet", name: "quiet", is_private: true },
  { id: "c3", slug: "public", name: "public", is_member: 0 },
];

type ListProps = Parameters<typeof ChannelSidebarList>[0];

/**
 * `usePins` is a hook and needs a component to run in; the toast host shows the message of a
 * failed leave.
 */
const List = (props: Omit<ListProps, "pins">) => (
  <>
    <ChannelSidebarList pins={usePins("channel")} {...props} />
    <ToastHost />
  </>
);

function open(props: Partial<ListProps> = {}) {
  const onOpen = vi.fn();
  render(
    <List
      channels={CHANNELS}
      unreads={{ frost: 12, public: 3 }}
      prefs={{ filter: "all", sort: "default" }}
      activeSlug={null}
      userId="usr_1"
      onOpen={onOpen}
      onMarkRead={() => undefined}
      {...props}
    />,
  );
  return { user: userEvent.setup(), onOpen };
}

const row = (name: string | RegExp) => screen.getByRole("button", { name });
/**
 * The button for muted channels has the class "row" as well and would turn up here. In the last
 * test "quiet" is the active channel, so nothing is folded away and no such button is drawn.
 */
const rows = () => [...document.querySelectorAll(".row")].map(({ ariaLabel }) => ariaLabel);
const entries = () => screen.getAllByRole("menuitem").map(({ textContent }) => textContent);

it.each([
  [/^frost/, ["Mark as read", "Pin to top", "Mute channel", "Copy link", "Leave channel"]],
  ["quiet", ["Pin to top", "Unmute channel", "Copy link", "Leave channel"]],
  ["public", ["Pin to top", "Copy link"]],
])("offers for %s what can be done with it", async (name, expected) => {
  const { user, onOpen } = open();
  // What is muted is out of sight until somebody asks for it.
  await user.click(await screen.findByRole("button", { name: "1 muted" }));
  // Shift+F10 goes to the focused element, so the row needs the focus first.
  row(name).focus();
  await user.keyboard("{Shift>}{F10}{/Shift}");
  await waitFor(() => expect(entries()).toEqual(expected));
  await user.keyboard("{Escape}");
  expect(document.activeElement).toBe(row(name));
  expect(onOpen).not.toHaveBeenCalled();
});

it("tells how much is unread where muted channels are out of sight", async () => {
  const { user } = open({ unreads: { frost: 12, quiet: 3 } });
  await user.click(await screen.findByRole("button", { name: "1 muted, 3 unread" }));
  // Once unfolded, the row shows its 3 itself, and the button falls back to its plain text as its
  // name.
  expect(row("1 muted")).toBeTruthy();
  expect(row("quiet, 3 unread")).toBeTruthy();
});

it("pins a channel without opening it, and lists it first", async () => {
  const { user, onOpen } = open();
  await user.hover(row("public"));
  await user.click(screen.getByRole("button", { name: "Pin public to top" }));
  expect(onOpen).not.toHaveBeenCalled();
  // "public" comes last in `CHANNELS`; its pin moves it to the front.
  expect(rows()[0]).toBe("public");
});

it("closes the menu with the button that opened it", async () => {
  const { user } = open();
  await user.hover(row("public"));
  const more = screen.getByRole("button", { name: "More actions for public" });
  await user.click(more);
  expect(more.getAttribute("aria-expanded")).toBe("true");
  // Were the menu closed by the press and opened afresh by the click, it would still be there
  // afterwards.
  await user.click(more);
  expect(screen.queryByRole("menu")).toBeNull();
});

it("keeps a channel that the user could not leave", async () => {
  const left = vi.fn();
  window.addEventListener("qor:channel-left", left);
  const { user } = open();
  const leave = async () => {
    await user.pointer({ keys: "[MouseRight]", target: row(/^frost/) });
    await user.click(screen.getByRole("menuitem", { name: "Leave channel" }));
    // The menu item and the button of the dialog have the same name, so the last click looks
    // inside the dialog only.
    await user.click(within(screen.getByRole("dialog")).getByRole("button", { name: "Leave channel" }));
  };
  // The first try is refused: a toast appears and no event goes out. The second one below succeeds
  // and sends the event once.
  engine.answer([{ status: 403 }]);
  await leave();
  expect((await screen.findByRole("alert")).textContent).toBe("Could not leave channel - try again later");
  expect(left).not.toHaveBeenCalled();

  engine.answer([{}]);
  await leave();
  await waitFor(() => expect(left).toHaveBeenCalledOnce());
  expect(engine.requests[0]).toMatchObject({ method: "DELETE", path: "/api/channels/frost/members/usr_1" });
});

it("lists under Unreads neither what was read nor what the user is not in", () => {
  // "public" has 3 unread in the props, but the user is not in it, so it is left out. "quiet" has
  // none and stays because it is active.
  open({ prefs: { filter: "unreads", sort: "default" }, activeSlug: "quiet" });
  expect(rows()).toEqual(["frost, 12 unread", "quiet"]);
});
