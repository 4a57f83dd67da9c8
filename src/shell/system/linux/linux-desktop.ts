import type { MenuItem, NotificationOptions } from "../../types";
import { type DesktopServices, DesktopTray, type TrayState } from "../desktop-services";
import { isSystemDark } from "../system-theme";
import { Variant } from "./bus-format";
import { registerPortalShortcut } from "./portal-shortcuts";
import { SessionBus } from "./session-bus";
import { hasSessionEnded } from "./session-end";
import { StatusIcon } from "./status-icon";
import { fetchWindow } from "./x-display";

const NOTIFICATIONS = "org.freedesktop.Notifications";
const PORTAL = "org.freedesktop.portal.Desktop /org/freedesktop/portal/desktop org.freedesktop.portal";
/** By whose signal "ActiveChanged" desktops tell that their screen is locked, or no longer. */
const LOCKERS = ["freedesktop", "gnome", "mate", "cinnamon", "xfce"].map((desktop) => `org.${desktop}.ScreenSaver`);
const DEFAULT_TIMEOUT = -1;
const NEVER = 0;
const URGENT = 2;
const DARK = 1;
/** By name: common desktops show those with a number as they stand. */
const ENTITIES: { [sign: string]: string } = { "&": "&amp;", "<": "&lt;", ">": "&gt;" };

export interface LinuxParts {
  env: NodeJS.ProcessEnv;
  /** Tells once what this desktop lacks. */
  notice(sentence: string): void;
  choose(item: MenuItem): void;
  systemIsDark(isDark: boolean): void;
  /** Some lockers leave the focus where it was. */
  systemIsLocked(isLocked: boolean): void;
}

/** The services of a Linux desktop, all over its message bus. Until that answers, the last state of each is kept. */
export function linuxDesktop({ env, notice, choose, systemIsDark, systemIsLocked }: LinuxParts): DesktopServices {
  const connecting = SessionBus.connect(env);
  const byTag = new Map<string, Promise<number>>();
  const clicks = new Map<number, () => void>();
  let readsMarkup: Promise<boolean> | null = null;
  const shortcuts = new Set<() => void>();
  let icon: StatusIcon | null = null;
  let badgeCount = 0;

  /** Does its work once the bus is there; the first failure of each kind is told. */
  function use(lacks: string, work: (bus: SessionBus) => Promise<unknown>): void {
    connecting.then(work).catch(() => notice(lacks));
  }

  /** A desktop without this portal has its theme's name to go by. */
  async function isDark(): Promise<boolean> {
    try {
      const read = `${PORTAL}.Settings.Read`;
      const [scheme] = await (await connecting).call(read, "ss", ["org.freedesktop.appearance", "color-scheme"]);
      return scheme === DARK;
    } catch {
      return isSystemDark();
    }
  }

  connecting
    .then((bus) =>
      bus.onSignal(
        { interface: "org.freedesktop.portal.Settings", member: "SettingChanged" },
        ([group, key, value]) => {
          if (group === "org.freedesktop.appearance" && key === "color-scheme") systemIsDark(value === DARK);
        },
      ),
    )
    .catch(() => {});

  for (const locker of LOCKERS)
    connecting
      .then((bus) =>
        bus.onSignal({ interface: locker, member: "ActiveChanged" }, ([isLocked]) => systemIsLocked(isLocked === true)),
      )
      .catch(() => {});

  use("This desktop shows no notifications.", async (bus) => {
    await bus.onSignal({ interface: NOTIFICATIONS, member: "ActionInvoked" }, ([id]) => clicks.get(Number(id))?.());
    await bus.onSignal({ interface: NOTIFICATIONS, member: "NotificationClosed" }, ([id]) => clicks.delete(Number(id)));
    // The next server counts anew: by then its numbers are other programs' notifications.
    const source = { interface: "org.freedesktop.DBus", member: "NameOwnerChanged" };
    await bus.onSignal(source, ([name, ended]) => {
      if (name !== NOTIFICATIONS || !ended) return;
      byTag.clear();
      clicks.clear();
      readsMarkup = null;
    });
  });

  /** Desktops that say nothing of themselves are taken for one of the many that do. */
  const askForMarkup = (bus: SessionBus) =>
    bus.call(`${NOTIFICATIONS} /org/freedesktop/Notifications ${NOTIFICATIONS}.GetCapabilities`, "", []).then(
      ([abilities]) => !Array.isArray(abilities) || abilities.includes("body-markup"),
      () => true,
    );

  /** Gives the number by which the server knows the notification. */
  async function show(bus: SessionBus, options: NotificationOptions, replaced: number): Promise<number> {
    const { title, body, icon = "", timeout, onClick } = options;
    const stays = timeout === "never";
    readsMarkup ??= askForMarkup(bus);
    const text = (await readsMarkup) ? body.replace(/[&<>]/g, (sign) => ENTITIES[sign] ?? sign) : body;
    const hints = {
      "desktop-entry": new Variant("s", "tamberlyn"),
      urgency: new Variant("y", stays ? URGENT : 1),
    };
    const [id] = await bus.call(
      `${NOTIFICATIONS} /org/freedesktop/Notifications ${NOTIFICATIONS}.Notify`,
      "susssasa{sv}i",
      [
        "Tamberlyn",
        replaced,
        icon,
        title,
        text,
        onClick ? ["default", "Open"] : [],
        hints,
        stays ? NEVER : DEFAULT_TIMEOUT,
      ],
    );
    return Number(id);
  }

  async function notify(bus: SessionBus, options: NotificationOptions): Promise<void> {
    const { tag, onClick } = options;
    // One that follows at once waits for the number of the one that it replaces.
    const earlier = (tag ? byTag.get(tag) : undefined) ?? Promise.resolve(0);
    const shown = earlier.catch(() => 0).then((replaced) => show(bus, options, replaced));
    if (tag) byTag.set(tag, shown);
    const id = await shown;
    if (onClick) clicks.set(id, onClick);
  }

  async function withdraw(bus: SessionBus): Promise<void> {
    // Some may be on their way to the desktop.
    await Promise.allSettled(byTag.values());
    const standing = [...clicks.keys()];
    clicks.clear();
    const close = `${NOTIFICATIONS} /org/freedesktop/Notifications ${NOTIFICATIONS}.CloseNotification`;
    await Promise.all(standing.map((id) => bus.call(close, "u", [id])));
  }

  function showTray(tray: () => DesktopTray, state: TrayState): void {
    if (icon) {
      icon.update(state);
      return;
    }
    use("This desktop shows no tray icons.", async (bus) => {
      if (icon) return icon.update(state);
      icon = new StatusIcon(bus, state, (place) => tray().clicked(place), choose);
      await icon.stay();
      await icon.appear();
    });
  }

  return {
    createTray(path) {
      const tray: DesktopTray = new DesktopTray(path, (state) => {
        if (state) showTray(() => tray, state);
        else icon?.hide();
      });
      return tray;
    },
    notify: (options) => use("This desktop shows no notifications.", (bus) => notify(bus, options)),
    withdrawNotifications: () => void connecting.then(withdraw).catch(() => {}),
    registerShortcut(accelerator, listener) {
      use("This desktop has no global shortcuts.", async (bus) => {
        shortcuts.add(await registerPortalShortcut(bus, accelerator, listener));
      });
      return true;
    },
    unregisterShortcuts() {
      for (const end of shortcuts) end();
      shortcuts.clear();
    },
    flash: (on) => badge({ urgent: new Variant("b", on) }),
    setBadge(image, description) {
      const count = Number.parseInt(description, 10) || 0;
      if (count === badgeCount) return;
      badgeCount = count;
      badge({ count: new Variant("x", count), "count-visible": new Variant("b", image !== null && count > 0) });
    },
    fetchWindow: (wanted) => fetchWindow(env, wanted),
    isDark,
    async hasEnded() {
      if (await hasSessionEnded(env)) return true;
      return connecting.then(
        (bus) => bus.hasEnded(),
        () => false,
      );
    },
    end() {
      connecting.then((bus) => bus.close()).catch(() => {});
    },
  };

  /** Panels that know this signal show it on the program's button; nobody answers it. */
  function badge(properties: { [name: string]: Variant }): void {
    connecting
      .then((bus) => {
        const entry = "application://tamberlyn.desktop";
        bus.emit("/com/tamberlyn/Launcher", "com.canonical.Unity.LauncherEntry.Update", "sa{sv}", [entry, properties]);
      })
      .catch(() => {});
  }
}
