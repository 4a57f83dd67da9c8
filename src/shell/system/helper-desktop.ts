/*
 * Carries tray, notifications, shortcuts and taskbar signals to a helper process and brings its
 * events back. Both directions use lines of fields parted by tabs, the first naming the command or
 * event. Numbers tie the answers to their callers: ids for notifications and shortcuts, positions
 * for menu entries. The helper is started by the first line that is sent, and later lines go to
 * the same process.
 */
import { spawn } from "node:child_process";
import { createInterface } from "node:readline";
import { menuLabel } from "../drawn/menu-html";
import type { MenuItem } from "../types";
import { childEnvironment } from "./child-environment";
import { type DesktopServices, DesktopTray } from "./desktop-services";
import macHelper from "./mac-helper.jxa?raw";
import { isSystemDark } from "./system-theme";
import windowsHelper from "./windows-helper.cs?raw";

export interface HelperParts {
  notice(sentence: string): void;
  choose(item: MenuItem): void;
  /** Whose windows stand on the taskbar. */
  browserPid(): number | null;
}

/** As the system numbers them: Alt 1, Control 2, Shift 4, the Windows key 8. */
const MODIFIERS: { [name: string]: number } = { alt: 1, commandorcontrol: 2, control: 2, ctrl: 2, shift: 4, super: 8 };

function helperCommand(): [program: string, args: string[]] {
  if (process.platform === "darwin") return ["osascript", ["-l", "JavaScript", "-e", macHelper]];
  // The helper's source comes from the variable that `start` sets, so none of it has to be quoted
  // on the command line.
  const script = `Add-Type -ReferencedAssemblies System.Windows.Forms,System.Drawing -TypeDefinition $env:TAMBERLYN_HELPER; [TamberlynDesktop]::Run()`;
  return ["powershell.exe", ["-NoProfile", "-NonInteractive", "-STA", "-Command", script]];
}

/**
 * The desktop services of Windows and macOS, through one small program written in what those systems bring along. It
 * starts with the first thing asked of it and ends with the client.
 */
export function helperDesktop({ notice, choose, browserPid }: HelperParts): DesktopServices {
  let write: ((line: string) => void) | null = null;
  let tray: DesktopTray | null = null;
  let menu: MenuItem[] = [];
  const clicks = new Map<number, (() => void) | undefined>();
  const shortcuts = new Map<number, () => void>();
  let lastId = 0;
  const lastLines = new Map<string, string>();

  function start(): (line: string) => void {
    const [program, args] = helperCommand();
    const env = childEnvironment({ TAMBERLYN_HELPER: windowsHelper });
    const child = spawn(program, args, { env, stdio: ["pipe", "pipe", "ignore"], windowsHide: true });
    child.on("error", () => notice("The system's tray and notifications cannot be reached."));
    // Writing to a helper that has gone raises an error on this stream, and without a listener
    // that would end the host.
    child.stdin.on("error", () => {});
    createInterface(child.stdout).on("line", (line) => hear(line.split("\t")));
    child.unref();
    return (line) => child.stdin.write(line);
  }

  // A tab or line break within a field would split it, so each run of them becomes one space: a
  // title of two lines arrives as one.
  const lineOf = (fields: (string | number)[]) =>
    `${fields.map((field) => String(field).replace(/[\t\r\n]+/g, " ")).join("\t")}\n`;

  function tell(...fields: (string | number)[]): void {
    write ??= start();
    write(lineOf(fields));
  }

  /** For what the host sets again and again. */
  function tellChange(kind: string, ...fields: (string | number)[]): void {
    const line = lineOf(fields);
    if (lastLines.get(kind) === line) return;
    lastLines.set(kind, line);
    tell(kind, ...fields);
  }

  function hear([event, ...fields]: string[]): void {
    // Fields that are absent count as 0. "failed" carries words, so it reads `fields` itself and
    // not these numbers.
    const [first = 0, y = 0, width = 0, height = 0] = fields.map(Number);
    if (event === "click") tray?.clicked({ x: first, y, width, height });
    else if (event === "opened") clicks.get(first)?.();
    else if (event === "keys") shortcuts.get(first)?.();
    else if (event === "failed") notice(`The desktop refused "${fields[0]}": ${fields[1]}.`);
    else if (event === "menu") {
      // The position is that in the menu last set. In Open, separator, Quit the last is 2, because
      // separators are sent and counted too.
      const item = menu[first];
      if (item) choose(item);
    }
  }

  return {
    createTray(path) {
      // `DesktopTray` calls this from its constructor already, so the icon is sent before
      // `createTray` returns.
      tray = new DesktopTray(path, (state) => {
        if (!state) return tellChange("icon", "", "", "");
        // Replaced even if the lines below turn out unchanged: new entries may have the same
        // labels but other `click` functions.
        menu = state.menu;
        tellChange("icon", state.icon, state.toolTip, state.title);
        const entry = (item: MenuItem, at: number) =>
          item.type === "separator" ? [at, 1, "-"] : [at, item.enabled === false ? 0 : 1, menuLabel(item)];
        // Three fields for each entry: position, whether it can be chosen, and label. A separator
        // at 1 followed by a disabled entry sends 1, 1, "-", 2, 0 and its label.
        tellChange("menu", ...menu.flatMap(entry));
      });
      return tray;
    },
    notify({ title, body, onClick }) {
      const id = ++lastId;
      // Only the newest notification answers a click; an older one's id is no longer found.
      clicks.clear();
      clicks.set(id, onClick);
      tell("notify", id, title, body);
    },
    // These systems take them away by themselves.
    withdrawNotifications: () => clicks.clear(),
    registerShortcut(accelerator, listener) {
      if (process.platform !== "win32") return false;
      const parts = accelerator.toLowerCase().split("+");
      const key = parts.pop()?.toUpperCase() ?? "";
      // Just a single letter or digit will do as the key; "Ctrl+F5" is refused here.
      if (!/^[A-Z0-9]$/.test(key)) return false;
      const id = ++lastId;
      shortcuts.set(id, listener);
      // "CommandOrControl+Shift+K" sends 2 | 4 = 6 and 75, the code of K, which for capital
      // letters and digits is also Windows' virtual key code.
      tell(
        "keys",
        id,
        parts.reduce((sum, part) => sum | (MODIFIERS[part] ?? 0), 0),
        key.charCodeAt(0),
      );
      // Tells that the request was sent; the helper's answer is not waited for.
      return true;
    },
    unregisterShortcuts() {
      // Without this check, clearing an empty list could start the helper for nothing.
      if (shortcuts.size) tell("no-keys");
      shortcuts.clear();
    },
    flash(on) {
      const pid = browserPid();
      if (pid && process.platform === "win32") tell("flash", pid, on ? 1 : 0);
    },
    setBadge(image, description) {
      const pid = browserPid();
      if (!pid || process.platform !== "win32") return;
      // No image is sent as width 0 and an empty text. Base64 has no tabs or line breaks, so
      // `lineOf` leaves the pixels as they are.
      tell("badge", pid, image?.width ?? 0, image ? Buffer.from(image.pixels).toString("base64") : "", description);
    },
    fetchWindow: async () => {},
    isDark: isSystemDark,
    hasEnded: async () => false,
    end() {
      // Looks at `write` first, since `tell` would start a helper just to take away an icon that
      // was never there.
      if (write) tell("icon", "", "", "");
    },
  };
}
