/*
 * Starts the whole main process on a test desktop and watches its windows, handlers, shortcuts and
 * link schemes. The key ring stays locked until a test calls unlockKeychain, which lets a test act
 * while boot is still waiting. Each test imports boot only after the setup has reset the modules
 * and set the environment, and the teardown quits the application before it closes the database
 * and the desktop.
 */
import { mkdirSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { RequestHandler } from "../../shell";
import type { TestDesktop } from "../../shell/test-desktop";

let desk: TestDesktop;
let handlers: Map<string, RequestHandler>;
let shortcuts: string[];
let unlockKeychain: () => void;

beforeEach(async () => {
  // Modules keep state, such as the shared boot metrics, which would otherwise carry over from one
  // test to the next.
  vi.resetModules();
  vi.stubEnv("QOR_ENGINE_URL", "http://127.0.0.1:1");
  const test = await import("../../shell/test-desktop");
  const { TestKeychain } = await import("../secrets/secret-store/test-keychain");
  const keychain = new TestKeychain();
  const unlocked = new Promise<void>((resolve) => {
    unlockKeychain = resolve;
  });
  // Boot waits on this promise, so a test that awaits a full start must unlock first.
  keychain.isAvailableAsync = () => unlocked.then(() => true);
  handlers = new Map();
  shortcuts = [];
  desk = new test.TestDesktop({
    keychain,
    updates: new test.TestUpdates(),
    requests: {
      handle: (channel, handler) => void handlers.set(channel, handler),
      channels: () => [...handlers.keys()],
    },
    shortcuts: {
      // push gives the new length, so registering reports success each time.
      register: (accelerator) => shortcuts.push(accelerator) > 0,
      unregisterAll: () => void shortcuts.splice(0),
    },
    setApplicationMenu() {},
    onContextMenu: () => () => {},
    setPageBearer() {},
  });
});
afterEach(async () => {
  desk.app.quit();
  vi.unstubAllEnvs();
  const { getDb } = await import("../store/local-store");
  // A second launch registers no handlers and has no database open, and getDb throws when there is
  // none.
  if (handlers.size > 0) getDb().close();
  desk.close();
});

/**
 * A channel without a handler gives null, so a missing registration shows up as a failed
 * comparison.
 */
const ask = (channel: string, argument: unknown) =>
  Reflect.apply(handlers.get(channel) ?? (() => null), null, [{}, argument]);
const start = async () => (await import("./boot")).boot();

it("opens no window before the admin token has been moved, not even when it is asked to", async () => {
  const { boot } = await import("./boot");
  const booted = boot();
  // Once this handler exists, boot has got as far as its registrations but is still held up by the
  // key ring.
  await expect.poll(() => handlers.has("qor:boot-mark")).toBe(true);
  desk.app.emit("activate");
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(desk.windows).toEqual([]);
  unlockKeychain();
  await booted;
  // Leaves time for a second window to appear, should the earlier activation open one of its own.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(desk.windows).toHaveLength(1);
  expect([shortcuts.length, desk.app.schemes]).toEqual([1, ["qor"]]);
});

it("keeps the link of a launch that comes while the key ring is still locked", async () => {
  const { boot } = await import("./boot");
  const booted = boot();
  await expect.poll(() => handlers.has("qor:boot-mark")).toBe(true);
  desk.app.emit("second-instance", ["host.js", "qor://channel/general"]);
  unlockKeychain();
  await booted;
  // The first call delivers the waiting link and the second finds none left, so the channel is
  // pushed just once.
  for (const drained of [true, false]) expect(await ask("qor:deep-link-ready", null)).toEqual({ ok: true, drained });
  expect(desk.windows[0]?.pushes).toEqual([["qor:navigate-channel", "general", null]]);
});

it("keeps what its user does once it is started again with room for it", async () => {
  const { DATABASE_FILE } = await import("../store/local-store-database");
  const { getDb } = await import("../store/local-store");
  const obstacle = join(desk.folder, DATABASE_FILE);
  // A folder in the database file's place makes opening it fail, while boot still comes to its
  // end.
  mkdirSync(obstacle);
  unlockKeychain();
  await start();
  expect(getDb).toThrow("Database not initialized");
  rmdirSync(obstacle);
  // The launch after the obstacle has gone makes the running program try the database again.
  desk.app.emit("second-instance", ["host.js"]);
  expect(getDb().open).toBe(true);
});

it("a second launch quits and leaves the machine as it was", async () => {
  desk.app.hasLock = false;
  await start();
  expect(desk.app.isQuitting).toBe(true);
  expect([handlers.size, desk.windows, shortcuts, desk.app.schemes]).toEqual([0, [], [], []]);
});

it("a canary launch has its window, and takes neither the shortcut nor the links from the installed application", async () => {
  vi.stubEnv("QOR_CANARY_PROFILE", "1");
  // Makes the desktop's folder lie inside the temporary one; any other folder asked for is the
  // desktop's own.
  vi.spyOn(desk.app, "folder").mockImplementation((...names: unknown[]) =>
    names[0] === "temp" ? `${desk.folder}/..` : desk.folder,
  );
  unlockKeychain();
  await start();
  expect(desk.windows).toHaveLength(1);
  expect([shortcuts, desk.app.schemes]).toEqual([[], []]);
});

it("does the rest once the pages can be used, and takes everything down at the end", async () => {
  unlockKeychain();
  await start();
  await ask("qor:boot-mark", "first-interactive");
  // Real time passes here, so the popover is polled for and not expected at once.
  await expect.poll(() => desk.windows.map(({ kind }) => kind)).toEqual(["main", "popover"]);
  desk.app.quit();
  expect([desk.windows[1]?.destroyed, shortcuts]).toEqual([true, []]);
});

it("follows the system's theme only while the user left it to the system", async () => {
  unlockKeychain();
  await start();
  const switchSystem = (prefersDark: boolean) => {
    desk.prefersDark = prefersDark;
    desk.systemThemeChanged();
    return desk.windows[0]?.backgroundColor;
  };
  await ask("qor:set-theme-mode", "system");
  expect([switchSystem(true), switchSystem(false)]).toEqual(["#030712", "#ffffff"]);
  await ask("qor:set-theme-mode", "light");
  // The system is dark now, but the user's choice of light keeps the background white.
  expect(switchSystem(true)).toBe("#ffffff");
});
