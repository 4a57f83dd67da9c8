/*
 * Plays the services of a Linux desktop on a message bus, so that a test can see and use what the
 * client puts there. Calls of the client land in the methods that the constructor serves, which
 * note its bus name, its notifications and its wish for shortcuts. The methods for tests wait for
 * these notes, then call the client or send it signals. Begin with start, give env to the client
 * and finish with end. If dbus-daemon can be run, a real bus carries the messages; otherwise a
 * local socket joins the two sides.
 */
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { connect, createServer, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { expect, vi } from "vitest";
import { Variant } from "../src/shell/system/linux/bus-format";
import { type Method, SessionBus } from "../src/shell/system/linux/session-bus";

const DAEMON = "org.freedesktop.DBus /org/freedesktop/DBus org.freedesktop.DBus";
const NOTIFICATIONS = "org.freedesktop.Notifications";
const PORTAL = "org.freedesktop.portal";
const PORTAL_PATH = "/org/freedesktop/portal/desktop";
const WATCHER = "org.kde.StatusNotifierWatcher";
const ITEM = "org.kde.StatusNotifierItem";
const MENU = "com.canonical.dbusmenu";

const isRecord = (value: unknown): value is Record<string, unknown> => value instanceof Object;
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** What a Linux desktop does for the client: panel, notifications, global keys and colours, with somebody who uses them. */
export class PlayedDesktop {
  /** The first has the number 1. */
  private readonly notifications: { title: string; body: string }[] = [];
  /**
   * Empty until the client registers its icon; from then on the bus name to which the calls about
   * icon and menu go.
   */
  private client = "";
  private hasKeys = false;

  private constructor(
    /** For the client's surroundings. */
    readonly env: Record<string, string>,
    private readonly bus: SessionBus,
    private readonly stop: () => void,
  ) {
    const serve = (path: string, face: string, methods: { [name: string]: Method }) =>
      bus.serve(path, { interface: face, methods, properties: () => ({}) });
    // The signature is that of the reply: "u" for the one number that Notify gives back, ""
    // together with an empty list for no value.
    const told = (signature: string, hear: (args: unknown[]) => unknown[]): Method => ({ signature, run: hear });
    serve("/StatusNotifierWatcher", WATCHER, {
      RegisterStatusNotifierItem: told("", ([name]) => {
        this.client = String(name);
        return [];
      }),
    });
    // The new length of the list, which push returns, is the number of the notification: the first
    // gets 1, the second 2. The number sent back with a click must be the same one.
    serve("/org/freedesktop/Notifications", NOTIFICATIONS, {
      Notify: told("u", ([, , , title, body]) => [
        this.notifications.push({ title: String(title), body: String(body) }),
      ]),
    });
    // Whatever setting is asked for, the answer is 1, which turn sends for dark. The value lies in
    // a variant within a variant.
    serve(PORTAL_PATH, `${PORTAL}.Settings`, {
      Read: told("v", () => [new Variant("v", new Variant("u", 1))]),
    });
    // Both methods answer at once with a request path, and their real result follows as a signal
    // from agree. The options are the first argument of CreateSession but the fourth of
    // BindShortcuts.
    serve(PORTAL_PATH, `${PORTAL}.GlobalShortcuts`, {
      CreateSession: told("o", ([options]) => this.agree(options, { session_handle: new Variant("s", "/session") })),
      BindShortcuts: told("o", ([, , , options]) => {
        this.hasKeys = true;
        return this.agree(options, {});
      }),
    });
  }

  static async start(): Promise<PlayedDesktop> {
    // If the program is missing, the status is null and not 0, so the way without a bus is taken.
    const hasDaemon = spawnSync("dbus-daemon", ["--version"]).status === 0;
    return hasDaemon ? PlayedDesktop.onBus() : PlayedDesktop.withoutBus();
  }

  private static async onBus(): Promise<PlayedDesktop> {
    const options = ["--session", "--nofork", "--print-address=1"];
    // With --nofork the daemon stays this child process, so killing the child ends the bus. It
    // prints its address to standard output, where the first line is read.
    const daemon: ChildProcess = spawn("dbus-daemon", options, { stdio: ["ignore", "pipe", "ignore"] });
    const lines = createInterface(daemon.stdout ?? process.stdin)[Symbol.asyncIterator]();
    const address = String((await lines.next()).value);
    const bus = await SessionBus.connect({ DBUS_SESSION_BUS_ADDRESS: address });
    const desktop = new PlayedDesktop({ QOR_DESKTOP_BUS: address }, bus, () => daemon.kill());
    // The names are requested after the constructor has served the paths, so whoever finds a name
    // on the bus also finds its methods.
    for (const name of [WATCHER, NOTIFICATIONS, `${PORTAL}.Desktop`])
      await bus.call(`${DAEMON}.RequestName`, "su", [name, 0]);
    return desktop;
  }

  /** On a machine without a message bus the client's connection ends here: nobody else would be on that bus. */
  private static async withoutBus(): Promise<PlayedDesktop> {
    const folder = mkdtempSync(join(tmpdir(), "tamberlyn-bus-"));
    const path = join(folder, "bus");
    // The first connection is the desktop's own, and it is just remembered. A later one is the
    // client's: its first bytes are answered with OK, the next ones must start with BEGIN, and
    // what follows those 7 bytes already belongs to the messages and is passed on. From then on
    // the two sockets are piped into each other.
    let own: Socket | null = null;
    const server = createServer((socket) => {
      const desktop = own;
      own ??= socket;
      if (!desktop) return;
      socket.once("data", () => {
        socket.write("OK 0\r\n");
        socket.once("data", (bytes) => {
          desktop.write(bytes.subarray("BEGIN\r\n".length));
          socket.pipe(desktop).pipe(socket);
        });
      });
    });
    server.listen(path);
    await once(server, "listening");
    const bus = new SessionBus(path, connect(path));
    // The desktop's connection must have arrived before the address is given out, or the client
    // could be taken for the first one.
    await once(server, "connection");
    const answer = (signature: string, ...values: unknown[]): Method => ({ signature, run: () => values });
    // Calls that a client makes to the bus itself arrive here too, so the desktop answers them:
    // Hello gives the client its name, ":1.1", and AddMatch gives nothing. No names are requested,
    // since whatever the client sends ends at this one connection.
    const methods = { Hello: answer("s", ":1.1"), AddMatch: answer("") };
    bus.serve("/org/freedesktop/DBus", { interface: "org.freedesktop.DBus", methods, properties: () => ({}) });
    return new PlayedDesktop({ QOR_DESKTOP_BUS: `unix:path=${path}` }, bus, () => {
      server.close();
      rmSync(folder, { recursive: true, force: true });
    });
  }

  /** A portal answers a request by a signal at a path that its caller knows beforehand. */
  private agree(options: unknown, results: { [name: string]: Variant }): string[] {
    // The caller picks the token and listens at the path made from it, so the signal must use the
    // same one.
    const token = isRecord(options) ? options.handle_token : "";
    // Not awaited, so the method's reply does not wait for the client to register its icon, which
    // is what makes its name known.
    void this.seen(() => this.client).then((client) => {
      // The name loses its colon and its dots become underscores: ":1.1" with the token "abc"
      // gives a path that ends in /request/1_1/abc.
      const path = `${PORTAL_PATH}/request/${client.slice(1).replaceAll(".", "_")}/${token}`;
      this.bus.emit(path, `${PORTAL}.Request.Response`, "ua{sv}", [0, results]);
    });
    return ["/request"];
  }

  private seen<Found>(look: () => Found | Promise<Found>): Promise<NonNullable<Found>> {
    // Tries again as long as the callback throws. An empty string or false counts as not there
    // yet, which suits the empty client name and hasKeys.
    return vi.waitFor(async () => {
      const found = await look();
      if (!found) throw new Error(`the desktop waits in vain for: ${look}`);
      return found;
    });
  }

  /** Waits for the notification and gives its number. */
  async seesNotification(title: string, body: string): Promise<number> {
    return vi.waitFor(() => {
      expect(this.notifications).toContainEqual(expect.objectContaining({ title, body }));
      // If the same notification was shown twice, the newer one counts. The index starts at 0 and
      // the numbers at 1, hence the addition.
      return this.notifications.findLastIndex((shown) => shown.title === title && shown.body === body) + 1;
    });
  }

  async clickNotification(title: string, body: string): Promise<void> {
    const clicked = [await this.seesNotification(title, body), "default"];
    this.bus.emit("/org/freedesktop/Notifications", `${NOTIFICATIONS}.ActionInvoked`, "us", clicked);
  }

  async seesIcon(name: string): Promise<void> {
    const client = await this.seen(() => this.client);
    const get = `${client} /StatusNotifierItem org.freedesktop.DBus.Properties.Get`;
    // The property is read anew at each try, so an icon that changes a little later is still seen.
    await vi.waitFor(async () => expect(await this.bus.call(get, "ss", [ITEM, "IconName"])).toEqual([name]));
  }

  async clickIcon(): Promise<void> {
    const client = await this.seen(() => this.client);
    await this.bus.call(`${client} /StatusNotifierItem ${ITEM}.Activate`, "ii", [1000, 700]);
  }

  /** The labels of the icon's menu by their numbers. */
  private async menu(): Promise<Map<string, unknown>> {
    const client = await this.seen(() => this.client);
    // An empty list of numbers asks for all entries, and an empty list of names for all their
    // properties.
    const [entries] = await this.bus.call(`${client} /Menu ${MENU}.GetGroupProperties`, "aias", [[], []]);
    return new Map(
      listOf(entries).map((entry) => {
        // An entry such as [3, { label: "Quit" }] becomes "Quit" with the value 3. Entries without
        // a label, such as separators, share the key "", where the last one stays.
        const [id, properties] = listOf(entry);
        return [isRecord(properties) ? String(properties.label ?? "") : "", id];
      }),
    );
  }

  /** Waits until the icon's menu has the entry. */
  seesMenu(label: string): Promise<unknown> {
    return vi.waitFor(async () => {
      const menu = await this.menu();
      expect([...menu.keys()]).toContain(label);
      return menu.get(label);
    });
  }

  async choose(label: string): Promise<void> {
    // The values follow the signature "isvu": number of the entry, kind of event, a value and a
    // time. Waiting for the entry also makes sure that the client's name is known for the call
    // below.
    const event = [await this.seesMenu(label), "clicked", new Variant("i", 0), 0];
    await this.bus.call(`${this.client} /Menu ${MENU}.Event`, "isvu", event);
  }

  /** The keys that show and hide the window wherever the user is. */
  async pressKeys(): Promise<void> {
    await this.seen(() => this.hasKeys);
    // The session is the one that CreateSession handed out, and the keys count as pressed only
    // after BindShortcuts was called.
    const activated = ["/session", "show-tamberlyn", 0, {}];
    this.bus.emit(PORTAL_PATH, `${PORTAL}.GlobalShortcuts.Activated`, "osta{sv}", activated);
  }

  turn(colours: "light" | "dark"): void {
    const value = new Variant("u", colours === "dark" ? 1 : 2);
    const changed = ["org.freedesktop.appearance", "color-scheme", value];
    this.bus.emit(PORTAL_PATH, `${PORTAL}.Settings.SettingChanged`, "ssv", changed);
  }

  end(): void {
    // The connection is closed before the bus beneath it is stopped.
    this.bus.close();
    this.stop();
  }
}
