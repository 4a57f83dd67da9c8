import { mkdtempSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { vi } from "vitest";
import { DevToolsSession } from "./browser/devtools";
import { createShell } from "./create-shell";
import type { PagePolicy, Shell, ShellWindow, WindowOptions } from "./types";
import { DesktopWindow } from "./windows/desktop-window";

/** A real shell in a folder of its own, its browser without a display, and pages written for one test. */
export interface TestShell {
  shell: Shell;
  folder: string;
  notices: string[];
  /** Writes a page and gives its address. */
  page(name: string, body: string): string;
  open(url: string, options?: Partial<WindowOptions>): Promise<ShellWindow>;
  end(): Promise<void>;
}

export const ANY_POLICY: PagePolicy = {
  allowNavigation: () => true,
  onPopup: () => {},
  allowPermission: () => true,
};

export function startTestShell(env: NodeJS.ProcessEnv = {}): TestShell {
  const folder = mkdtempSync(join(tmpdir(), "shell-"));
  const notices: string[] = [];
  let hasEnded = () => {};
  const ended = new Promise<void>((resolve) => {
    hasEnded = resolve;
  });
  const shell = createShell({
    isPackaged: false,
    appRoot: folder,
    version: "1.4.0",
    onNotice: (sentence) => notices.push(sentence),
    env: { PATH: process.env.PATH, HOME: folder, QOR_USER_DATA: join(folder, "data"), QOR_HEADLESS: "1", ...env },
    exit: hasEnded,
  });
  return {
    shell,
    folder,
    notices,
    page(name, body) {
      writeFileSync(join(folder, name), `<!doctype html><meta charset="utf-8"><title>${name}</title>${body}`);
      return pathToFileURL(join(folder, name)).href;
    },
    async open(url, options) {
      const window = shell.createWindow({
        kind: "main",
        title: "Tamberlyn",
        width: 900,
        height: 700,
        backgroundColor: "#030712",
        bridge: true,
        policy: ANY_POLICY,
        ...options,
      });
      window.show();
      await window.page.loadUrl(url);
      return window;
    },
    async end() {
      shell.app.quit();
      await ended;
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

export function sessionOf(window: ShellWindow): DevToolsSession {
  if (!(window instanceof DesktopWindow) || !window.opened) throw new Error("The window is not open");
  return window.opened.live.session;
}

/** Waits until the check holds; a browser on a busy machine takes its time. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> => vi.waitFor(check, { timeout: 30_000 });

/** Runs an expression as the page's own script would. */
export async function inPage<Result>(window: ShellWindow, expression: string): Promise<Result> {
  const { result, exceptionDetails } = await sessionOf(window).send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
  return result.value;
}

const KEY_CODES: { [key: string]: number } = {
  Tab: 9,
  Enter: 13,
  Alt: 18,
  Escape: 27,
  ArrowLeft: 37,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
  F7: 118,
  // Of a Russian keyboard's O, and of a Polish one's S.
  щ: 79,
  ś: 83,
};

/** A key or a click as a person makes it. */
export async function press(window: ShellWindow | DevToolsSession, key: string, modifiers = 0): Promise<void> {
  const session = window instanceof DevToolsSession ? window : sessionOf(window);
  const event = { key, code: key, windowsVirtualKeyCode: KEY_CODES[key] ?? key.toUpperCase().charCodeAt(0), modifiers };
  await session.send("Input.dispatchKeyEvent", { type: "keyDown", text: key === "Enter" ? "\r" : undefined, ...event });
  await session.send("Input.dispatchKeyEvent", { type: "keyUp", ...event });
}

/** Questions take no answer in their first moment, so a person presses again until something has come of it. */
export const pressUntil = (window: ShellWindow, key: string, check: () => unknown): Promise<void> =>
  eventually(async () => {
    await press(window, key);
    await delay(100);
    await check();
  });

export async function click(
  window: ShellWindow,
  x: number,
  y: number,
  button: "left" | "right" = "left",
  clickCount = 1,
): Promise<void> {
  const at = { x, y, button, clickCount };
  await sessionOf(window).send("Input.dispatchMouseEvent", { type: "mousePressed", ...at });
  await sessionOf(window).send("Input.dispatchMouseEvent", { type: "mouseReleased", ...at });
}
