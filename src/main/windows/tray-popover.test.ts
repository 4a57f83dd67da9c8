import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { TestDesktop, TestWindow } from "../../shell/test-desktop";

let desk: TestDesktop;
let main: TestWindow;
let tray: typeof import("./tray-manager");
let popover: typeof import("./tray-popover");

beforeEach(async () => {
  vi.useFakeTimers();
  vi.resetModules();
  // The modules that follow must find the same shell registry as the test's desktop.
  const { TestDesktop } = await import("../../shell/test-desktop");
  desk = new TestDesktop();
  tray = await import("./tray-manager");
  popover = await import("./tray-popover");
  main = desk.open();
  tray.createTray(main);
  desk.tray.place = { x: 1880, y: 1045, width: 24, height: 24 };
});
afterEach(() => {
  vi.useRealTimers();
  desk.close();
});

const shown = () => desk.windows.some((window) => window.kind === "popover" && window.visible && !window.destroyed);

describe("a click on the tray icon", () => {
  it("does nothing before there is a popover, then shows it beside the icon and hides it", () => {
    desk.tray.click();
    expect(desk.windows).toEqual([main]);
    popover.createPopover(desk.tray);
    expect(shown()).toBe(false);
    desk.tray.click();
    expect(desk.focused).toMatchObject({ visible: true, place: { x: 1560, y: 560 } });
    desk.tray.click();
    expect(shown()).toBe(false);
  });

  it.each([
    [100, false],
    [1_000, true],
  ])("%i ms after the popover lost the focus: shown %s", (ms, isShown) => {
    popover.createPopover(desk.tray);
    desk.tray.click();
    vi.advanceTimersByTime(100);
    // Only the desktop does that so soon.
    main.focus();
    expect(shown()).toBe(true);
    vi.advanceTimersByTime(1_000);
    main.focus();
    expect(shown()).toBe(false);
    vi.advanceTimersByTime(ms);
    desk.tray.click();
    expect(shown()).toBe(isShown);
  });

  it("brings the popover back after it was closed for good", () => {
    popover.createPopover(desk.tray).destroy();
    vi.advanceTimersByTime(1_000);
    desk.tray.click();
    expect(shown()).toBe(true);
  });

  it("leads to the main window when the popover fails", () => {
    popover.createPopover(desk.tray);
    vi.spyOn(desk.tray, "bounds").mockImplementation(() => {
      throw new Error("no tray");
    });
    desk.tray.click();
    expect(main.visible).toBe(true);
  });
});

it("begins anew for whoever signs in next", async () => {
  const { endAllAtSignOut } = await import("../boot/lifetimes");
  popover.createPopover(desk.tray);
  endAllAtSignOut();
  expect(desk.windows.map(({ kind, reloads }) => [kind, reloads])).toEqual([
    ["main", 0],
    ["popover", 1],
  ]);
});

it.each([
  ["above a taskbar", { x: 1000, y: 1045 }, "win32", { x: 832, y: 560 }],
  ["below a menu bar", { x: 1000, y: 0 }, "darwin", { x: 832, y: 24 }],
  ["within the right edge", { x: 1900, y: 1045 }, "linux", { x: 1560, y: 560 }],
  ["within the left edge of a second screen", { x: -1920, y: 1045 }, "linux", { x: -1920, y: 560 }],
] as const)("stands %s", (_, icon, platform, place) => {
  const workArea = { x: icon.x < 0 ? -1920 : 0, y: 0, width: 1920, height: 1040 };
  const bounds = { ...icon, width: 24, height: 24 };
  expect(popover.popoverPlace(bounds, { width: 360, height: 480 }, workArea, platform)).toEqual(place);
});

it("shows the unread total on the icon and in its menu", () => {
  const look = () => [desk.tray.menu[0]?.label, desk.tray.title, desk.tray.image.split("/").pop()];
  tray.updateTrayBadge(3);
  expect(look()).toEqual(["Tamberlyn — 3 unread", " 3", "tray-icon-unread.png"]);
  tray.updateTrayBadge(0);
  expect(look()).toEqual(["Tamberlyn — No unread", "", "tray-icon.png"]);
});
