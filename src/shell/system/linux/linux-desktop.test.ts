/*
 * Runs linuxDesktop against a real bus daemon, with a second connection, panel, standing in for
 * the tray watcher, the notification server and the settings portal. Calls from the desktop land
 * in shared lists and variables, which the tests read, while the panel sends signals and calls the
 * other way. Because most of this travels between connections, expectations wait through
 * eventually. The tests share one desktop and its growing lists, so their order matters; the last
 * one starts daemons of its own because it kills them.
 */
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { eventually } from "../../test-shell";
import type { MenuItem } from "../../types";
import type { DesktopServices } from "../desktop-services";
import { Variant } from "./bus-format";
import { linuxDesktop } from "./linux-desktop";
import { SessionBus } from "./session-bus";

/**
 * Where the program cannot be started the status is not 0, and then setup returns early and the
 * tests are skipped.
 */
const hasBus = spawnSync("dbus-daemon", ["--version"]).status === 0;
const ICON = "org.kde.StatusNotifierItem";

/** A message bus of the test's own, with a second program on it that plays the desktop. */
let daemon: ChildProcess;
let env: NodeJS.ProcessEnv;
let panel: SessionBus;
let desktop: DesktopServices;
const notices: string[] = [];
const chosen: (string | undefined)[] = [];
const shown: unknown[][] = [];
const closed: unknown[] = [];
let isDark: boolean | null = null;
const locks: boolean[] = [];
let iconOwner = "";

/**
 * The id must be one that Notify returned, since linuxDesktop looks up the click handler by that
 * number.
 */
const click = (id: number) =>
  panel.emit("/org/freedesktop/Notifications", "org.freedesktop.Notifications.ActionInvoked", "us", [id, "default"]);

async function startBus(...options: string[]) {
  // Without forking the daemon remains our child, so kill() reaches it. It prints its address on
  // standard output, and waiting for that first line also means waiting until there is an address
  // to connect to.
  const daemon = spawn("dbus-daemon", ["--session", "--nofork", "--print-address=1", ...options], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const lines = createInterface(daemon.stdout)[Symbol.asyncIterator]();
  return { daemon, env: { DBUS_SESSION_BUS_ADDRESS: String((await lines.next()).value) } };
}

beforeAll(async () => {
  if (!hasBus) return;
  ({ daemon, env } = await startBus());
  panel = await SessionBus.connect(env);
  // The panel takes these names and sets up its objects before linuxDesktop is created below, so
  // the desktop's first calls already find somebody to answer.
  for (const name of [
    "org.kde.StatusNotifierWatcher",
    "org.freedesktop.Notifications",
    "org.freedesktop.portal.Desktop",
  ])
    await panel.call("org.freedesktop.DBus /org/freedesktop/DBus org.freedesktop.DBus.RequestName", "su", [name, 0]);
  const serve = (path: string, face: string, name: string, signature: string, run: (args: unknown[]) => unknown[]) =>
    panel.serve(path, { interface: face, methods: { [name]: { signature, run } }, properties: () => ({}) });
  serve("/StatusNotifierWatcher", "org.kde.StatusNotifierWatcher", "RegisterStatusNotifierItem", "", ([name]) => {
    iconOwner = String(name);
    return [];
  });
  const notify = (args: unknown[]) => {
    // push returns the new length, so ids count from 1 and the notification with id n is shown[n -
    // 1].
    const id = shown.push(args);
    // The click follows as soon as the running code is done, close to the reply that carries the
    // id. The test expects the handler to be called even so.
    if (args[3] === "Clicked at once") queueMicrotask(() => click(id));
    return [id];
  };
  const close = ([id]: unknown[]) => {
    closed.push(id);
    return [];
  };
  // GetCapabilities is not offered, so linuxDesktop takes this server for one that reads markup
  // and escapes the body.
  panel.serve("/org/freedesktop/Notifications", {
    interface: "org.freedesktop.Notifications",
    methods: { Notify: { signature: "u", run: notify }, CloseNotification: { signature: "", run: close } },
    properties: () => ({}),
  });
  // The value sits in a variant within a variant. BusReader unwraps both, which leaves the 1 that
  // linuxDesktop takes for dark.
  serve("/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "Read", "v", () => [
    new Variant("v", new Variant("u", 1)),
  ]);
  desktop = linuxDesktop({
    env,
    notice: (sentence) => notices.push(sentence),
    choose: (item) => chosen.push(item.label),
    systemIsDark: (dark) => {
      isDark = dark;
    },
    systemIsLocked: (locked) => locks.push(locked),
  });
});
afterAll(() => {
  // These may be unset, as setup returns early where there is no bus.
  desktop?.end();
  panel?.close();
  daemon?.kill();
});

test.runIf(hasBus)("hears that the screen is locked, whichever desktop says so", async () => {
  for (const [desktop, isLocked] of [
    ["freedesktop", true],
    ["gnome", false],
  ] as const)
    await eventually(() => {
      // Sent again on each try, because a signal emitted before the desktop has subscribed is
      // lost. The two desktops send opposite values, so the second cannot pass on what the first
      // left behind.
      panel.emit("/ScreenSaver", `org.${desktop}.ScreenSaver.ActiveChanged`, "b", [isLocked]);
      expect(locks.at(-1)).toBe(isLocked);
    });
});

test.runIf(hasBus)("the panel reads the icon and its menu, and clicks come back", async () => {
  const tray = desktop.createTray("/opt/tamberlyn/tray-icon.png");
  const inner: MenuItem = { label: "Dashboard" };
  tray.setToolTip("Tamberlyn");
  tray.setMenu([{ label: "No unread", enabled: false }, { type: "separator" }, { label: "Show", submenu: [inner] }]);
  await eventually(() => expect(iconOwner).not.toBe(""));

  const properties = `${iconOwner} /StatusNotifierItem org.freedesktop.DBus.Properties.GetAll`;
  expect(await panel.call(properties, "s", [ICON])).toMatchObject([
    { IconName: "tray-icon", IconThemePath: "/opt/tamberlyn", Title: "Tamberlyn", Status: "Active", Menu: "/Menu" },
  ]);
  // Parent 0 is the menu itself and depth -1 asks for the whole tree. The answer starts with the
  // revision, so the layout is at index 1.
  const layout = await panel.call(`${iconOwner} /Menu com.canonical.dbusmenu.GetLayout`, "iias", [0, -1, []]);
  expect(JSON.stringify(layout[1])).toContain('{"label":"Dashboard","enabled":true}');
  expect(JSON.stringify(layout[1])).toContain('{"label":"No unread","enabled":false}');
  // Numbers run level by level: 1 is "No unread", 2 the separator, 3 "Show" and 4 "Dashboard"
  // inside it. Entry 1 is disabled, so its click must leave no trace in chosen.
  for (const id of [1, 4])
    await panel.call(`${iconOwner} /Menu com.canonical.dbusmenu.Event`, "isvu", [
      id,
      "clicked",
      new Variant("i", 0),
      0,
    ]);
  expect(chosen).toEqual(["Dashboard"]);

  // Asks for the bounds within the handler, so the place of the click has to be stored before the
  // listener is called.
  const clicked = vi.fn(() => tray.bounds());
  tray.onClick(clicked);
  await panel.call(`${iconOwner} /StatusNotifierItem ${ICON}.Activate`, "ii", [1200, 4]);
  expect(clicked).toHaveReturnedWith({ x: 1200, y: 4, width: 0, height: 0 });
});

test.runIf(hasBus)(
  "a notification replaces the one of its tag, carries no markup, and a click reaches the host",
  async () => {
    const onClick = vi.fn();
    desktop.notify({ title: "Alma\0nac", body: "<b>frost</b> & ice", tag: "channel-a", onClick });
    await eventually(() => expect(shown).toHaveLength(1));
    desktop.notify({ title: "Almanac", body: "more", tag: "channel-a", timeout: "never", onClick });
    await eventually(() => expect(shown).toHaveLength(2));
    // In the order of Notify's arguments: the replaced id, icon, title, body and actions. The zero
    // byte in the title is dropped by BusWriter, hence "Almanac".
    expect(shown[0]?.slice(1, 6)).toEqual([
      0,
      "",
      "Almanac",
      "&lt;b&gt;frost&lt;/b&gt; &amp; ice",
      ["default", "Open"],
    ]);
    // The shared tag makes the second notification replace id 1, and "never" becomes a timeout of
    // 0.
    expect([shown[1]?.[1], shown[1]?.[7]]).toEqual([1, 0]);
    click(2);
    await eventually(() => expect(onClick).toHaveBeenCalledTimes(1));

    desktop.notify({ title: "Clicked at once", body: "", onClick });
    await eventually(() => expect(onClick).toHaveBeenCalledTimes(2));

    // The numbers of a server that begins anew are other programs' notifications.
    const names = "org.freedesktop.DBus /org/freedesktop/DBus org.freedesktop.DBus";
    // Giving up the name announces a previous owner, upon which linuxDesktop forgets its tags and
    // click handlers. That is why the next notification replaces 0 although its tag was used
    // before.
    await panel.call(`${names}.ReleaseName`, "s", ["org.freedesktop.Notifications"]);
    await panel.call(`${names}.RequestName`, "su", ["org.freedesktop.Notifications", 0]);
    desktop.notify({ title: "Almanac", body: "after that", tag: "channel-a", onClick });
    await eventually(() => expect(shown.at(-1)?.slice(1, 5)).toEqual([0, "", "Almanac", "after that"]));
    // The handler for 2 went with the old server, so only the click on the newest id takes the
    // count from 2 to 3.
    click(2);
    click(shown.length);
    await eventually(() => expect(onClick).toHaveBeenCalledTimes(3));
  },
);

test.runIf(hasBus)("notifications that still stand are taken back, also one that is on its way", async () => {
  const onClick = vi.fn();
  desktop.notify({ title: "Almanac", body: "May I order the glass?", tag: "a", timeout: "never", onClick });
  await eventually(() => expect(shown.at(-1)?.[3]).toBe("Almanac"));
  const before = shown.length;
  desktop.notify({ title: "Ada", body: "Our secret", tag: "b", onClick });
  // Called while "Ada" may have no number yet; withdrawing waits for pending numbers before it
  // closes anything.
  desktop.withdrawNotifications();
  await eventually(() => expect(closed).toEqual(expect.arrayContaining([before, before + 1])));
  click(before);
  // Also serves as a wait: the panel's answer leaves after the click above on the same connection,
  // so the click has had its chance to reach the handler.
  expect(await desktop.isDark()).toBe(true);
  expect(onClick).not.toHaveBeenCalled();
});

test.runIf(hasBus)("knows whether the desktop is dark, and says what it lacks", async () => {
  expect(await desktop.isDark()).toBe(true);
  const changed = "org.freedesktop.portal.Settings.SettingChanged";
  const value = new Variant("u", 2);
  // Anything but 1 counts as not dark. isDark began as null, so false shows that the signal
  // arrived.
  panel.emit("/org/freedesktop/portal/desktop", changed, "ssv", ["org.freedesktop.appearance", "color-scheme", value]);
  await eventually(() => expect(isDark).toBe(false));
  // The panel offers no shortcut portal, so registering fails and leaves its notice. The exact
  // list also shows that no other service has complained so far.
  desktop.registerShortcut("CommandOrControl+Shift+A", () => {});
  await eventually(() => expect(notices).toEqual(["This desktop has no global shortcuts."]));
});

test.runIf(hasBus)(
  "a session ends with its message bus, but not while that begins anew or where none ever was",
  async () => {
    const first = await startBus();
    const parts = { notice: () => {}, choose: () => {}, systemIsDark: () => {}, systemIsLocked: () => {} };
    const session = linuxDesktop({ ...parts, env: first.env });
    // An answer, so that the bus is known.
    await session.isDark();
    // Waits for the process to exit, so that hasEnded() is asked when the bus is really gone.
    const isOver = async (bus: ChildProcess) => {
      bus.kill();
      await once(bus, "exit");
      return session.hasEnded();
    };
    expect(await session.hasEnded()).toBe(false);
    expect(await isOver(first.daemon)).toBe(true);
    // The same address answers again, so the session counts as alive although its first connection
    // was lost.
    const again = await startBus(`--address=${first.env.DBUS_SESSION_BUS_ADDRESS}`);
    expect(await session.hasEnded()).toBe(false);
    expect(await isOver(again.daemon)).toBe(true);
    // This desktop never reached a bus, and without a connection that once stood there is nothing
    // that could have ended.
    expect(await linuxDesktop({ ...parts, env: first.env }).hasEnded()).toBe(false);
  },
);
