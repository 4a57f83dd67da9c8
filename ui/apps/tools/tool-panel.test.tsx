/*
 * Tests ToolPanel against a fake host, so that a test can steer what the host answers and count
 * what the panel asks of it. The host speaks in two ways: through the replies of its functions and
 * through the states that tell pushes. open sets up the wiki, and the tests of n8n and Loomcart
 * install hosts of their own.
 */
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { Workflow } from "lucide-react";
import { beforeAll, expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { openBesideChat } from "../tool-chats/tool-chats";
import { ToolPanel } from "./tool-panel";

// The stub never reports a size, so the tests hold without any layout.
beforeAll(() => {
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  );
});

const WIKI = { tool: "wiki", title: "Wiki", name: "the wiki", pages: [{ label: "Drafts", route: "/drafts" }] } as const;

/**
 * The host is installed before the panel is rendered, so that it is there for the panel's first
 * call. Reload always rejects here, which the test of a page that could not be loaded again relies
 * on.
 */
function open(mounted: object = { ok: true, sso: true, reason: "ok" }) {
  const wikiViewMount = vi.fn(async () => mounted as { ok: true });
  const wikiViewHide = vi.fn(async () => ({ ok: true }) as const);
  const wikiViewLoad = vi.fn(async () => ({ ok: true }) as const);
  const wikiViewReload = () => Promise.reject(new Error("The view is gone."));
  const host = installFakeHost({ wikiViewMount, wikiViewHide, wikiViewLoad, wikiViewReload });
  const tell = (state: { status: "ready" | "failed"; desc?: string; code?: number }) =>
    act(async () => host.push("onWikiViewState", state));
  const view = render(<ToolPanel surface={WIKI} icon={Workflow} />);
  return { host, tell, wikiViewMount, wikiViewHide, wikiViewLoad, ...view };
}

it("takes a failed tool away from above the words that say so, and brings it back", async () => {
  const { tell, wikiViewMount, wikiViewHide } = open();
  await tell({ status: "failed", desc: "ERR_CONNECTION_REFUSED", code: -102 });
  // textContent joins the heading and the detail without a space between them, hence "loadedERR".
  expect(screen.getByRole("alert").textContent).toContain("The wiki could not be loadedERR_CONNECTION_REFUSED (-102)");
  // The host lays the tool's page over the panel, so without the hide it would cover the alert.
  expect(wikiViewHide).toHaveBeenCalledOnce();
  // More than one Retry is on the screen now, so getByRole would throw; the second one has to
  // bring a new mount.
  fireEvent.click(screen.getAllByRole("button", { name: "Retry" })[1]!);
  expect(wikiViewMount).toHaveBeenCalledTimes(2);
  await tell({ status: "ready" });
  expect(screen.queryByRole("alert")).toBeNull();
});

it("says what the host refuses, and when the user has to sign in", async () => {
  const { tell, unmount } = open({ ok: false, error: "invalid remote app URL" });
  await screen.findByText("invalid remote app URL");
  // The page that was there before goes on behind it.
  await tell({ status: "ready" });
  // getByText throws when the words are gone, so this line is itself the check.
  screen.getByText("invalid remote app URL");
  unmount();
  open({ ok: true, sso: false, reason: "untrusted-origin" });
  await screen.findByText("This address is not approved for your sign-in. Sign in to it directly.");
});

it("says why a page could not be loaded again", async () => {
  open();
  // Retry is pressed only after the first mount has settled, so the words found below come from
  // the reload alone.
  await waitFor(() => expect(screen.queryByText("Loading…")).toBeNull());
  fireEvent.click(screen.getByRole("button", { name: "Retry" }));
  expect(await screen.findByText("The view is gone.")).toBeTruthy();
});

it("goes when the panel goes", async () => {
  const { host, unmount, wikiViewHide, wikiViewLoad } = open();
  fireEvent.click(screen.getByRole("radio", { name: "Drafts" }));
  expect(wikiViewLoad).toHaveBeenCalledWith("/drafts");
  unmount();
  await waitFor(() => expect(wikiViewHide).toHaveBeenCalledOnce());
  expect(host.listening("onWikiViewState")).toBe(0);
  // Another page would take away what was begun on this one.
  const { wikiViewMount } = open();
  // Checked right after rendering, without a wait: the first mount already carries the page chosen
  // in the panel before.
  expect(wikiViewMount).toHaveBeenCalledWith(expect.objectContaining({ route: "/drafts" }));
  expect(screen.getByRole("radio", { name: "Drafts", checked: true })).toBeTruthy();
});

it("goes on saying that n8n has not signed its user in, and keeps the chat out of the settings' way", async () => {
  // Read anew at each mount, so setting it to true changes the host's next answer without
  // installing another host.
  let isOwner = false;
  const n8nChatShow = vi.fn(async () => ({ ok: true }) as const);
  const n8nChatHide = vi.fn(async () => ({ ok: true }) as const);
  installFakeHost({
    n8nChatShow,
    n8nChatHide,
    n8nViewMount: async () => (isOwner ? { ok: true, sso: true } : { ok: true, sso: false, reason: "login-required" }),
    n8nViewReload: async () => ({ ok: true }),
  });
  render(<ToolPanel surface={{ tool: "n8n", title: "n8n", name: "n8n" }} icon={Workflow} />);
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole("button", { name })));
  const complaint = "Your sign-in to n8n could not be renewed. Please sign in again.";
  await screen.findByText(complaint);
  // A name given as a string has to match in full, so "Sign in" and "Sign-in" are two buttons.
  // Pressing this one is not enough to clear the complaint while the host still answers with sso
  // false.
  await press("Sign in");
  expect(screen.getByText(complaint)).toBeTruthy();
  isOwner = true;
  await press("Retry");
  expect(screen.queryByText(complaint)).toBeNull();

  await press("Ask AI");
  expect(n8nChatHide).not.toHaveBeenCalled();
  await press("Sign-in");
  // The chat has been shown once by now. The settings hide it once, and asking for it again makes
  // the second show.
  expect(n8nChatHide).toHaveBeenCalledOnce();
  await press("Ask AI");
  expect(n8nChatShow).toHaveBeenCalledTimes(2);
});

it("says that n8n is not there, whose host tells only of its sign-in", async () => {
  const n8nViewHide = vi.fn(async () => ({ ok: true }) as const);
  // The mount counts as ok and only the reason tells of the failure: no state is pushed, yet the
  // panel must raise the alert and hide the view.
  const reason = "n8n auth failed (HTTP 0) fetch failed";
  installFakeHost({ n8nViewMount: async () => ({ ok: true, sso: false, reason }), n8nViewHide });
  render(<ToolPanel surface={{ tool: "n8n", title: "n8n", name: "n8n" }} icon={Workflow} />);
  expect((await screen.findByRole("alert")).textContent).toContain("Nothing answers at http://localhost:5678.");
  expect(n8nViewHide).toHaveBeenCalledOnce();
});

it("opens what its chat asks for, since that stands in a window without screens", async () => {
  installFakeHost({ n8nViewMount: async () => ({ ok: true, sso: true }) });
  render(<ToolPanel surface={{ tool: "n8n", title: "n8n", name: "n8n" }} icon={Workflow} />);
  openBesideChat({ kind: "library", view: "store" });
  // The key is private to its module, so it is found by the stored text, which holds the word
  // store.
  const [key] = Object.keys(localStorage).filter((name) => localStorage[name].includes("store"));
  // Browsers send storage events only to windows other than the one that wrote, so the event is
  // made by hand.
  const asked = new StorageEvent("storage", { key, newValue: localStorage.getItem(key ?? "") });
  window.dispatchEvent(asked);
  await waitFor(() => expect(location.hash).toBe("#/library?view=store"));
});

it("tries a corrected login at once, and opens the tool anew where its address has changed", async () => {
  const done = async () => ({ ok: true }) as const;
  const loomcartViewMount = vi.fn(done);
  const loomcartViewReload = vi.fn(done);
  const loomcartSetLogin = vi.fn(async () => ({ ok: true, hasLogin: true }) as const);
  const loomcartLoginStatus = async () => ({ hasLogin: true, hasSecret: false });
  installFakeHost({ loomcartViewMount, loomcartViewReload, loomcartSetLogin, loomcartLoginStatus });
  render(<ToolPanel surface={{ tool: "loomcart", title: "Loomcart", name: "Loomcart" }} icon={Workflow} />);
  await waitFor(() => expect(screen.queryByText("Loading…")).toBeNull());
  const save = async (fields: { [label: string]: string }) => {
    fireEvent.click(screen.getByRole("button", { name: "Sign-in" }));
    for (const [label, value] of Object.entries(fields)) {
      fireEvent.change(screen.getByLabelText(label), { target: { value } });
    }
    await act(async () => void fireEvent.click(screen.getByRole("button", { name: "Save" })));
  };
  await save({ Password: "right" });
  expect(screen.getByText("Enter both the id and the password.")).toBeTruthy();
  // A password alone is stopped in the form, before the host hears of it.
  expect(loomcartSetLogin).not.toHaveBeenCalled();
  // What went wrong before is not said of the next thing that is done.
  await act(async () => void fireEvent.click(screen.getByRole("button", { name: "Forget the login" })));
  expect(screen.queryByText("Enter both the id and the password.")).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: "Sign-in" }));
  await save({ Id: "shop", Password: "right" });
  // Mounts come first, reloads second. A new login costs one reload and leaves the first mount
  // alone; the new address below adds a mount and no reload, which gives 2 and 1.
  expect([loomcartViewMount.mock.calls.length, loomcartViewReload.mock.calls.length]).toEqual([1, 1]);
  await save({ Address: "https://shop.example" });
  expect([loomcartViewMount.mock.calls.length, loomcartViewReload.mock.calls.length]).toEqual([2, 1]);
});
