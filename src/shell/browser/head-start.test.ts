/*
 * Follows a browser that is started ahead of its first window through its possible ends: taken for
 * the window, replaced because the window looks different, or ended with the program. The look is
 * remembered in one profile folder that all steps share, so their order matters: each start uses
 * what the window before it left there, and the second test relies on the first having shown one.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { BrowserProcess } from "./browser-process";
import { type HeadStart, startAhead } from "./head-start";

const profile = mkdtempSync(join(tmpdir(), "shell-ahead-"));
afterAll(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));

const settings = {
  profile,
  isHeadless: true,
  debugPort: null,
  browserPath: null,
  engineKey: null,
  hasDiskCache: true,
};

function processOf(headStart: HeadStart | null, isDark: boolean) {
  const options = { ...settings, isDark: () => isDark, onPopup: () => {}, onBlankWindow: () => {} };
  return new BrowserProcess(options, headStart);
}

/** Gives the process that showed the window. */
async function showWindow(headStart: HeadStart | null, isDark: boolean): Promise<number | null> {
  const browser = processOf(headStart, isDark);
  await browser.openPage({ kind: "main", backgroundColor: "#111111", bounds: { width: 800, height: 600 } });
  const { pid } = browser;
  await browser.close();
  return pid;
}

/**
 * A process ended by a signal keeps a null `exitCode`, so `signalCode` has to be looked at as
 * well.
 */
const hasEnded = ({ child }: HeadStart) => child.exitCode !== null || child.signalCode !== null;

test("a browser that began before the program serves the first window, unless that looks otherwise now", async () => {
  // The profile is still empty, so there is no look to start with.
  expect(startAhead(settings)).toBeNull();
  await showWindow(null, false);

  const light = startAhead(settings);
  expect(await showWindow(light, false)).toBe(light?.child.pid);

  const outdated = startAhead(settings);
  // The remembered look is light and the window is dark, so another process has to show it. That
  // window leaves a dark look behind, which the next start matches.
  expect(await showWindow(outdated, true)).not.toBe(outdated?.child.pid);
  expect(outdated && hasEnded(outdated)).toBe(true);

  const dark = startAhead(settings);
  expect(await showWindow(dark, true)).toBe(dark?.child.pid);
});

test("no browser is left of a program that ends before its first window", async () => {
  const quit = startAhead(settings);
  // Closed without a window ever being opened, so the waiting process has to be ended by `close`
  // itself.
  await processOf(quit, true).close();
  expect(quit && hasEnded(quit)).toBe(true);

  // What the system does when the program is killed.
  const orphan = startAhead(settings);
  const ended = new Promise((resolve) => orphan?.child.once("exit", resolve));
  // Closing this side of the pipes is all the browser gets to notice; no signal is sent to it.
  for (const end of orphan?.child.stdio ?? []) end?.destroy();
  await ended;
});
