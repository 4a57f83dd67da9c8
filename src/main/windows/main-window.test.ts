import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { RequestHandler } from "../../shell";
import { TestDesktop, TestTray, type TestWindow } from "../../shell/test-desktop";
import { TestKeychain } from "../secrets/secret-store/test-keychain";

const handlers = new Map<string, RequestHandler>();
const copied: string[] = [];
let pressShortcut = () => {};
let desk: TestDesktop;
let main: TestWindow;
let popover: TestWindow;
let store: typeof import("../store/local-store");
let badge: typeof import("../notifications/taskbar-badge");
let entry: string;

beforeAll(async () => {
  vi.stubEnv("QOR_PAGES_URL", "http://localhost:5173/");
  desk = new TestDesktop({
    keychain: new TestKeychain(),
    writeClipboardText: (text) => void copied.push(text),
    shortcuts: {
      register(_accelerator, listener) {
        pressShortcut = listener;
        return true;
      },
      unregisterAll() {},
    },
  });
  entry = pathToFileURL(`${desk.folder}/dist/pages/index.html`).href;
  store = await import("../store/local-store");
  store.initDb();
  store.setSetting("theme-mode", "light");

  const { createWindow, registerHotkeys } = await import("./main-window");
  const open = () => createWindow({ onFocus() {} });
  expect(open).toThrow();
  expect(desk.windows).toEqual([]);
  await (await import("../session/admin-token")).migrateAtBoot();
  open();
  (await import("./tray-popover")).createPopover(new TestTray());
  [main, popover] = [desk.windows[0] ?? desk.open(), desk.windows[1] ?? desk.open()];
  registerHotkeys();
  badge = await import("../notifications/taskbar-badge");
  const requests = await import("../boot/shell-requests");
  const registry = {
    handle: (channel: string, handler: RequestHandler) => void handlers.set(channel, handler),
    channels: () => [],
  };
  requests.registerFirstPaintRequests(registry, () => {});
  requests.registerShellRequests(registry);
});
afterAll(() => {
  vi.unstubAllEnvs();
  desk.close();
});
beforeEach(() => {
  desk.opened.length = 0;
  desk.boxes.length = 0;
});

const ask = (channel: string, ...args: unknown[]): unknown =>
  Reflect.apply(handlers.get(channel) ?? (() => "none"), null, [{}, ...args]);
const chrome = () => [main.backgroundColor, main.titleBar, popover.backgroundColor];
const light = ["#ffffff", { color: "#ffffff", symbolColor: "#5b626f", height: 36 }, "#ffffff"];
const dark = ["#030712", { color: "#111827", symbolColor: "#9ca3af", height: 36 }, "#111827"];

describe("the window's chrome", () => {
  it("has the stored theme from the first paint and follows the pages", () => {
    expect(chrome()).toEqual(light);
    expect(ask("qor:set-theme-mode", "Dark")).toEqual({ ok: false });
    expect(store.getSetting("theme-mode")).toBe("light");
    expect(ask("qor:set-theme-mode", "dark")).toEqual({ ok: true });
    expect(chrome()).toEqual(dark);
    desk.prefersDark = false;
    ask("qor:set-theme-mode", "system");
    expect(chrome()).toEqual(light);
  });

  it("changes for this session when the mode cannot be stored, until a write succeeds", async () => {
    ask("qor:set-theme-mode", "light");
    store.getDb().pragma("query_only = ON");
    expect(ask("qor:set-theme-mode", "dark")).toEqual({ ok: true });
    expect(chrome()).toEqual(dark);
    expect(store.getSetting("theme-mode")).toBe("light");
    store.getDb().pragma("query_only = OFF");
    ask("qor:set-theme-mode", "light");
    expect(chrome()).toEqual(light);
  });
});

describe("a page with the bridge", () => {
  it("goes nowhere but to the application's own page, in either window", () => {
    const addresses: [string, boolean][] = [
      [entry, true],
      [`${entry}#popover`, true],
      ["http://localhost:5173/#popover", true],
      ["http://localhost:5173@evil.example/", false],
      ["http://localhost:51730/", false],
      ["https://evil.example/", false],
      [pathToFileURL(`${desk.folder}/other.html`).href, false],
      [entry.replace("file://", "file://share"), false],
    ];
    for (const window of [main, popover])
      for (const [url, isAllowed] of addresses)
        expect([url, window.options.policy.allowNavigation({ url, isMainFrame: true })]).toEqual([url, isAllowed]);
    for (const window of [main, popover]) {
      const inFrame = (url: string) => window.options.policy.allowNavigation({ url, isMainFrame: false });
      expect([inFrame("about:srcdoc"), inFrame("http://localhost:5173/sandbox-frame.html"), inFrame(entry)]).toEqual([
        true,
        true,
        false,
      ]);
    }
  });

  it("opens a web address in the system browser once its user agrees, and no other kind", async () => {
    desk.answerBox = 1;
    for (const { options } of [main, popover]) {
      for (const url of ["mailto:ada@x.example", "javascript:alert(1)", "file:///etc/passwd"])
        options.policy.onPopup(url);
      options.policy.onPopup("https://x.example/a");
      options.policy.onNavigationRefused?.("https://x.example/b");
    }
    await expect.poll(() => desk.opened).toHaveLength(4);
    expect(new Set(desk.opened)).toEqual(new Set(["https://x.example/a", "https://x.example/b"]));
    expect(desk.boxes).toHaveLength(4);
  });

  it("may write the clipboard and holds no other permission, the popover like the main window", () => {
    const grants = (window: TestWindow, permission: string, isMainFrame = true, requestingUrl = entry) =>
      window.options.policy.allowPermission({ permission, isMainFrame, requestingUrl });
    expect(grants(main, "clipboard-sanitized-write")).toBe(true);
    expect(grants(main, "clipboard-sanitized-write", false)).toBe(false);
    expect(grants(main, "media")).toBe(false);
    expect(grants(popover, "clipboard-sanitized-write")).toBe(true);
  });
});

it.each(["file:///etc/passwd", "javascript:alert(1)", "no address", 7])(
  "the pages cannot have %j opened",
  async (url) => {
    await ask("qor:open-external", url);
    expect(desk.opened).toEqual([]);
  },
);

it("the shortcut hides a window that the user sees and brings back any other", () => {
  const state = () => [main.visible, desk.focused === main];
  main.show();
  desk.focus(null);
  pressShortcut();
  expect(state()).toEqual([true, true]);
  pressShortcut();
  expect(state()).toEqual([false, false]);
  pressShortcut();
  expect(state()).toEqual([true, true]);
});

it("marks unread messages with a red dot", () => {
  badge.updateTaskbarBadge(3);
  expect(main.overlay).toBe("3 unread");
  badge.updateTaskbarBadge(0);
  expect(main.overlay).toBeNull();
  const { pixels } = badge.getOverlayIcon();
  const at = (x: number, y: number) => [...pixels.subarray((y * 16 + x) * 4, (y * 16 + x) * 4 + 4)];
  expect([at(8, 8), at(0, 0), at(8, 1)]).toEqual([
    [239, 68, 68, 255],
    [0, 0, 0, 0],
    [0, 0, 0, 0],
  ]);
  expect(at(13, 12)[3]).toBe(Math.round((7 - Math.hypot(5, 4)) * 255));
});
