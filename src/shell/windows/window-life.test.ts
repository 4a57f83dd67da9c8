import { readlinkSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ANY_POLICY, eventually, inPage, sessionOf, startTestShell, type TestShell } from "../test-shell";
import { DesktopWindow } from "./desktop-window";

let desk: TestShell;
let entry: string;

/** The browser marks its profile with a link that names its process. */
const browserPid = () =>
  Number(
    readlinkSync(join(desk.folder, "data", "browser", "SingletonLock"))
      .split("-")
      .pop(),
  );

beforeEach(() => {
  desk = startTestShell();
  desk.shell.requests.handle("app-version", () => "1.4.0");
  entry = desk.page("entry.html", "<h1>entry</h1>");
});
afterEach(() => desk.end());

test("a window that its user closes counts as hidden and comes back where it was, with the navigation meant for it", async () => {
  const window = await desk.open(entry);
  const events: string[] = [];
  for (const name of ["ended", "hidden", "closed"] as const) window.on(name, () => events.push(name));
  const allClosed = vi.fn();
  desk.shell.app.on("window-all-closed", allClosed);
  await inPage(window, `location.hash = "#/chat"`);

  await sessionOf(window).send("Page.close");
  await eventually(() => expect(window.isVisible()).toBe(false));
  expect(events).toEqual(["ended", "hidden"]);
  expect(allClosed).toHaveBeenCalledTimes(1);

  window.page.send("qor:navigate-runs", "lost");
  window.show();
  window.page.send("qor:navigate-runs", "kept");
  await eventually(async () =>
    expect(await inPage(window, "location.href + document.readyState")).toBe(`${entry}#/chatcomplete`),
  );
  window.page.send("qor:navigate-runs", "kept too");
  await new Promise(setImmediate);
  await inPage(window, "heard = []; qor.onNavigateRuns((id) => heard.push(id))");
  await eventually(async () => expect(await inPage(window, "heard")).toEqual(["kept", "kept too"]));
});

test("a popover is hidden and shown as fast as its user clicks", async () => {
  const popover = desk.shell.createWindow({
    kind: "popover",
    title: "Tamberlyn",
    width: 360,
    height: 480,
    backgroundColor: "#ffffff",
    bridge: true,
    policy: ANY_POLICY,
    skipTaskbar: true,
  });
  await popover.page.loadUrl(entry);
  const isOpen = () => popover instanceof DesktopWindow && popover.opened !== null;
  const works = () => eventually(async () => expect(await inPage(popover, "qor.getAppVersion()")).toBe("1.4.0"));
  popover.show();
  await eventually(() => expect(isOpen()).toBe(true));
  popover.hide();
  await eventually(() => expect(isOpen()).toBe(false));
  popover.show();
  await works();

  const ended = new Promise<void>((resolve) => popover.on("ended", resolve));
  popover.hide();
  popover.show();
  await ended;
  await works();
  expect([popover.isVisible(), desk.notices]).toEqual([true, []]);
});

test("a browser that is killed comes back with its windows and their bridge, and hidden ones stay hidden", async () => {
  const window = await desk.open(entry);
  const hidden = await desk.open(desk.page("hidden.html", "hidden"));
  hidden.hide();
  const ended = new Promise<void>((resolve) => window.on("ended", resolve));
  process.kill(browserPid(), "SIGKILL");
  await ended;
  await eventually(async () => expect(await inPage(window, "qor.getAppVersion()")).toBe("1.4.0"));
  expect(hidden.isVisible()).toBe(false);
});

test("a load that fails is told, and quitting ends the browser", async () => {
  const window = desk.shell.createWindow({
    kind: "main",
    title: "Tamberlyn",
    width: 800,
    height: 600,
    backgroundColor: "#ffffff",
    bridge: false,
    policy: { allowNavigation: () => true, onPopup: () => {}, allowPermission: () => false },
  });
  window.show();
  const failures: unknown[] = [];
  window.on("load-failed", (failure) => failures.push(failure));
  const url = `${entry}.missing`;
  await expect(window.page.loadUrl(url)).rejects.toThrow("ERR_FILE_NOT_FOUND");
  expect(failures).toMatchObject([{ description: "net::ERR_FILE_NOT_FOUND", url }]);
  const pid = browserPid();
  await desk.end();
  expect(() => process.kill(pid, 0)).toThrow();
});
