/*
 * Tests what windows do on a real X11 screen, played by Xvfb and, where openbox is installed, with
 * a window manager. One screen, one manager and one shell are started for the whole run and shared
 * by the tests, which mostly open a main window and then ask the browser, the X server or the
 * screen's own memory what became of it. Since windows and the desktop carry over from test to
 * test, the order matters: the last test takes the screen away and ends with the program asking to
 * quit.
 */
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { XDisplay } from "../system/linux/x-display";
import { click, eventually, inPage, sessionOf, startTestShell, type TestShell } from "../test-shell";
import type { ShellWindow } from "../types";

/** Some of what windows do needs a screen; a machine without one can have it played. */
const hasScreen = process.platform === "linux" && !spawnSync("Xvfb", ["-help"]).error;

/** Without one nothing can be minimised. */
const hasManager = hasScreen && !spawnSync("openbox", ["--version"]).error;

/**
 * Holds the latest server: startScreen replaces it, so the last test and the clean-up kill the one
 * that is running.
 */
let screen: ChildProcess;
let manager: ChildProcess | null = null;
let desk: TestShell;
const pictures = mkdtempSync(join(tmpdir(), "shell-screen-"));

/** On the display of that name, or on a free one. Gives its name. */
async function startScreen(...display: string[]): Promise<string> {
  // Xvfb writes the number of its display to descriptor 3, which is the fourth entry of stdio
  // below. The folder has to come last in the arguments, since it is the value of -fbdir: there
  // the server keeps the screen's contents in a file that colorAt reads.
  const options = "-displayfd 3 -nolisten tcp -screen 0 1600x1000x24 -fbdir".split(" ");
  screen = spawn("Xvfb", [...display, ...options, pictures], { stdio: ["ignore", "ignore", "ignore", "pipe"] });
  // The number is written once the server can take connections, so waiting for it also keeps
  // clients from starting too early.
  const [number] = screen.stdio[3] ? await once(screen.stdio[3], "data") : [];
  // The number comes with a line break: "7\n" becomes ":7".
  return `:${String(number).trim()}`;
}

// The order counts: the manager inherits DISPLAY from this process, so the name must be set before
// it is spawned, and the shell comes last to find both in place.
beforeAll(async () => {
  if (!hasScreen) return;
  vi.stubEnv("DISPLAY", await startScreen());
  if (hasManager) manager = spawn("openbox", { stdio: "ignore" });
  desk = startTestShell({ DISPLAY: process.env.DISPLAY, QOR_HEADLESS: "" });
});
// Without a screen nothing was started, hence the optional calls. The shell ends before the
// display that it draws on is killed.
afterAll(async () => {
  await desk?.end();
  manager?.kill();
  screen?.kill();
  rmSync(pictures, { recursive: true });
  vi.unstubAllEnvs();
});

/**
 * Gives state, left, top, width and height in this order; the tests pick them out by position.
 */
async function placeOf(window: ShellWindow) {
  const { bounds } = await sessionOf(window).send("Browser.getWindowForTarget");
  return [bounds.windowState, bounds.left, bounds.top, bounds.width, bounds.height];
}

/** What is really seen there: the browser's own layers are in no picture that it takes itself. */
function colorAt(x: number, y: number): string {
  // The file is an X window dump: a header of 32-bit big-endian fields, then a colour table with
  // 12 bytes an entry, then the rows of pixels. Fields 0, 12 and 19 are the header's length, the
  // bytes in a row and the number of table entries. A pixel takes 4 bytes, so the one at x 10, y 2
  // lies two rows and 40 bytes after the table.
  const picture = readFileSync(join(pictures, "Xvfb_screen0"));
  const field = (index: number) => picture.readUInt32BE(index * 4);
  const [start, lineLength, colors] = [field(0), field(12), field(19)];
  const pixel = picture.readUInt32LE(start + colors * 12 + y * lineLength + x * 4);
  // The top byte is no part of the colour. Padding keeps leading zeros: 0x80ff becomes "#0080ff".
  return `#${(pixel & 0xffffff).toString(16).padStart(6, "0")}`;
}

const size = (window: ShellWindow) => inPage(window, "[outerWidth, outerHeight]");

test.runIf(hasScreen)(
  "a further window opens beside the first, at its own place each time, and keeps its page",
  async () => {
    const main = await desk.open(desk.page("main.html", "main"));
    const popover = desk.shell.createWindow({
      kind: "popover",
      title: "Tamberlyn",
      width: 360,
      height: 480,
      backgroundColor: "#111827",
      bridge: true,
      skipTaskbar: true,
      policy: { allowNavigation: () => true, onPopup: () => {}, allowPermission: () => false },
    });
    await popover.page.loadUrl(desk.page("popover.html", "popover"));
    expect(desk.shell.windows()).toHaveLength(2);
    // Two different places show that the second opening follows the new bounds and does not return
    // to the first.
    for (const x of [1200, 800]) {
      popover.setBounds({ x, y: 100 });
      popover.show();
      await eventually(async () => expect(await inPage(popover, "document.title")).toBe("popover.html"));
      await eventually(async () => expect(await placeOf(popover)).toEqual(["normal", x, 100, 360, 480]));
      // The counter lives in the page's global scope and would start again at 1 if hiding or
      // showing loaded the page anew; after two rounds it must be 2.
      await inPage(popover, "timesShown = (globalThis.timesShown ?? 0) + 1");
      popover.hide();
      if (hasManager) await eventually(async () => expect((await placeOf(popover))[0]).toBe("minimized"));
    }
    expect(await inPage(popover, "timesShown")).toBe(2);
    expect(await size(main)).toEqual([900, 700]);
  },
);

test.runIf(hasScreen)("a window that is larger than the screen opens within it, with its title bar", async () => {
  const large = await desk.open(desk.page("large.html", "large"), { width: 1800, height: 1200 });
  await eventually(async () => {
    // The state turns into NaN here and is skipped.
    const [, x, y = 0, width = 0, height = 0] = (await placeOf(large)).map(Number);
    // The title bar is drawn by the manager above the browser's window, so the top edge lies below
    // 0 on the screen only where a manager runs.
    expect([x, y > 0]).toEqual([0, hasManager]);
    // The browser makes none that covers all of it.
    expect(Math.max(width - 1600, y + height - 1000)).toBeLessThanOrEqual(0);
  });
});

test.runIf(hasScreen)("a window whose screen was unplugged comes onto the one that is left", async () => {
  const main = await desk.open(desk.page("main.html", "main"));
  const at = (x: number) => eventually(async () => expect((await placeOf(main))[1]).toBe(x));
  const report = () => inPage(main, "dispatchEvent(new Event('resize'))");
  main.setBounds({ x: 1500, y: 0 });
  await at(1500);
  // Even when the page reports a change, a window whose left edge is still on the 1600 wide screen
  // must stay.
  await report();
  await delay(500);
  // Its user has put it there.
  await at(1500);
  // Only the screen's size is played: the zeros leave the page's own width, height and scale as
  // they are. At 1400 wide, the left edge at 1500 is off the screen, and the window must move to
  // 500, which is 1400 less its width of 900.
  const screen = { width: 0, height: 0, deviceScaleFactor: 0, mobile: false, screenWidth: 1400, screenHeight: 900 };
  await sessionOf(main).send("Emulation.setDeviceMetricsOverride", screen);
  await report();
  await at(500);
});

test.runIf(hasScreen)("no warning of the browser's takes room above a page", async () => {
  const main = await desk.open(desk.page("main.html", "main"));
  await delay(1000);
  expect(await inPage(main, "outerHeight - innerHeight")).toBeLessThan(40);
});

test.runIf(hasScreen)("a window opens on X11 where a desktop has Wayland as well", async () => {
  // The browser would wait there for ever.
  const wayland = createServer().listen(join(pictures, "wayland"));
  // Both variables are set before the second shell starts, so that it finds a desktop which offers
  // Wayland and X11 together.
  vi.stubEnv("WAYLAND_DISPLAY", join(pictures, "wayland"));
  vi.stubEnv("XDG_SESSION_TYPE", "wayland");
  const other = startTestShell({ DISPLAY: process.env.DISPLAY, QOR_HEADLESS: "" });
  try {
    await other.open(other.page("main.html", "main"));
  } finally {
    await other.end();
    wayland.close();
    // Only these two are taken back. Undoing all stubs would also remove DISPLAY, which later
    // tests still need.
    vi.stubEnv("WAYLAND_DISPLAY", undefined);
    vi.stubEnv("XDG_SESSION_TYPE", undefined);
  }
});

test.runIf(hasManager)("a window that fills the screen goes away when it is closed", async () => {
  const main = await desk.open(desk.page("main.html", "main"));
  const isIn = (state: string) => eventually(async () => expect((await placeOf(main))[0]).toBe(state));
  const { windowId } = await sessionOf(main).send("Browser.getWindowForTarget");
  // Set through the browser and not through the shell, as when the user fills the screen from
  // within the browser.
  await sessionOf(main).send("Browser.setWindowBounds", { windowId, bounds: { windowState: "fullscreen" } });
  await isIn("fullscreen");
  main.hide();
  await isIn("minimized");
  main.show();
  // Shown again, the window has left full screen.
  await isIn("normal");
});

test.runIf(hasManager)("a window on another virtual desktop and its user come together", async () => {
  const main = await desk.open(desk.page("main.html", "main"));
  // Each question uses a connection of its own, closed whether or not the talk succeeds.
  const ask = async <Answer>(talk: (display: XDisplay) => Promise<Answer>) => {
    const display = await XDisplay.open(process.env);
    if (!display) throw new Error("no display");
    return talk(display).finally(() => display.end());
  };
  // Gives the desktop the user is on, followed by that of the active window. With no active window
  // the second number is missing, so an empty desktop 1 reads [1].
  const place = () =>
    ask(async (display) => {
      const [[user], [front = 0]] = [
        await display.property(display.root, "_NET_CURRENT_DESKTOP"),
        await display.property(display.root, "_NET_ACTIVE_WINDOW"),
      ];
      return [user, ...(front ? await display.property(front, "_NET_WM_DESKTOP") : [])];
    });
  const goTo = async (desktop: number) => {
    await ask((display) => display.tellManager(display.root, "_NET_CURRENT_DESKTOP", desktop));
    await eventually(async () => expect(await place()).toEqual([desktop]));
  };
  // A visible window that is focused takes the user to its own desktop: from 1 back to 0.
  await eventually(async () => expect(await place()).toEqual([0, 0]));
  await goTo(1);
  main.focus();
  await eventually(async () => expect(await place()).toEqual([0, 0]));

  // A hidden window goes the other way: it is shown on the desktop where the user is now, which
  // gives [1, 1].
  main.hide();
  await eventually(async () => expect((await placeOf(main))[0]).toBe("minimized"));
  await goTo(1);
  main.show();
  main.focus();
  await eventually(async () => expect(await place()).toEqual([1, 1]));
  // Puts the user back on the first desktop, because the manager is shared with the tests that
  // follow.
  await ask((display) => display.tellManager(display.root, "_NET_CURRENT_DESKTOP", 0));
  main.destroy();
});

test.runIf(hasManager)("a hidden window that is made to load anew stays hidden", async () => {
  const main = await desk.open(desk.page("main.html", "main"));
  // The browser asks only pages that somebody has touched.
  await click(main, 300, 300);
  main.hide();
  await eventually(async () => expect((await placeOf(main))[0]).toBe("minimized"));
  // Listens before the reload is asked for, so the event cannot be missed.
  const loaded = new Promise<void>((resolve) => void main.on("loaded", resolve));
  main.page.reload();
  await loaded;
  // Leaves time for a window that would come up late, after its page has loaded.
  await delay(500);
  expect((await placeOf(main))[0]).toBe("minimized");
});

test.runIf(hasManager)("a window that is closed while it is minimised comes back as bright as before", async () => {
  const main = await desk.open(desk.page("green.html", "<body style='background: #40ff80'>"));
  const isBright = () =>
    eventually(async () => {
      // 300 pixels in from the corner is inside the page, clear of title bar and borders.
      const [, x, y] = await placeOf(main);
      expect(colorAt(Number(x) + 300, Number(y) + 300)).toBe("#40ff80");
    });
  await isBright();
  // The browser closes a page that nobody has touched without a question.
  await click(main, 300, 300);
  main.hide();
  await eventually(async () => expect((await placeOf(main))[0]).toBe("minimized"));
  // Closes the page through the browser itself, while the window is already minimised.
  await sessionOf(main).send("Page.close");
  await delay(1000);
  main.show();
  await isBright();
});

test.runIf(hasManager)(
  "a page that crashes while its user types has the keyboard again, and takes it from nobody",
  async () => {
    const open = (name: string) =>
      desk.open(desk.page(name, `<input autofocus><script>born = performance.timeOrigin</script>`));
    const behind = await open("behind.html");
    const front = await open("front.html");
    const hasKeys = (window: ShellWindow) => inPage<boolean>(window, "document.hasFocus()");
    await eventually(async () => expect([await hasKeys(front), await hasKeys(behind)]).toEqual([true, false]));
    // The front page crashes first and must get the keyboard back; then the one behind crashes and
    // must not take it.
    for (const window of [front, behind]) {
      const born = await inPage(window, "born");
      // Not awaited, since a crashed page may never answer, and a failed answer is expected here.
      sessionOf(window)
        .send("Page.crash")
        .catch(() => {});
      // The time origin belongs to one document, so a new value proves that the page was loaded
      // again.
      await eventually(async () => expect(await inPage(window, "born")).not.toBe(born));
      await eventually(async () => expect([await hasKeys(front), await hasKeys(behind)]).toEqual([true, false]));
    }
    // Checked once more after a pause, in case the focus moves late.
    await delay(1000);
    expect([await hasKeys(front), await hasKeys(behind)]).toEqual([true, false]);
    behind.destroy();
    front.destroy();
  },
);

test.runIf(hasScreen)("a display that comes back can show the window again; without one the program ends", async () => {
  const main = await desk.open(desk.page("main.html", "main"));
  const quit = vi.fn();
  desk.shell.app.on("before-quit", quit);
  const loseScreen = async () => {
    const hidden = new Promise<void>((resolve) => main.on("hidden", resolve));
    screen.kill();
    await hidden;
  };
  await loseScreen();
  // The same name is asked for again, because the running shell knows its display by that name.
  await startScreen(process.env.DISPLAY ?? "");
  // Longer than the program waits for it.
  await delay(6_000);
  expect(quit).not.toHaveBeenCalled();
  main.show();
  await eventually(async () => expect(await inPage(main, "document.title")).toBe("main.html"));

  // This time no screen returns, so the program must ask to quit, and only once.
  await loseScreen();
  await eventually(() => expect(quit).toHaveBeenCalledOnce());
});
