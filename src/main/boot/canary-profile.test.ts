/*
 * Checks against real folders on disk when a run counts as a canary, then which Start Menu
 * shortcut may be replaced and what the new one holds. The folders are made while the module
 * loads, because the table of cases already reads their paths, and one hook removes them at the
 * end. Each row overrides at most one field of a question that is otherwise answered with yes, so
 * its reason can only come from that field.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { resolveCanaryProfile } from "./canary-profile";
import { shouldWriteStartMenuShortcut, startMenuShortcutOptions } from "./start-menu-shortcut";

const base = mkdtempSync(join(tmpdir(), "tamberlyn-canary-"));
const tmpDir = join(base, "tmp");
mkdirSync(join(tmpDir, "deep", "profile"), { recursive: true });
mkdirSync(join(base, "tmp-other"));
mkdirSync(join(base, "home"));
// By its name the link lies inside `tmp`, but its real path is `home` beside it. The way from one
// to the other is then `../home`, which counts as outside.
symlinkSync(join(base, "home"), join(tmpDir, "link"));
afterAll(() => rmSync(base, { recursive: true }));

/**
 * Nothing is created at this `profile`, so the first row also covers a path that has no real one
 * yet and is merely resolved.
 */
const canary = { env: { QOR_CANARY_PROFILE: "1" }, isPackaged: false, userDataPath: join(tmpDir, "profile"), tmpDir };

it.each([
  ["a profile in the temporary folder", {}, "canary"],
  ["a deeper one", { userDataPath: join(tmpDir, "deep", "profile") }, "canary"],
  ["no environment", { env: undefined }, "off"],
  ["the switch as a word", { env: { QOR_CANARY_PROFILE: "true" } }, "off"],
  ["the switch with a blank", { env: { QOR_CANARY_PROFILE: " 1" } }, "off"],
  ["an installed build", { isPackaged: true }, "packaged"],
  ["no profile", { userDataPath: undefined }, "not-temp-profile"],
  ["the temporary folder itself", { userDataPath: tmpDir }, "not-temp-profile"],
  ["a sibling that begins like it", { userDataPath: join(base, "tmp-other") }, "not-temp-profile"],
  ["a path that climbs out", { userDataPath: `${tmpDir}/../home` }, "not-temp-profile"],
  ["a link that leads out", { userDataPath: join(tmpDir, "link") }, "not-temp-profile"],
  ["the user's own folder", { userDataPath: homedir() }, "not-temp-profile"],
])("decides on %s", (_, change, reason) => {
  expect(resolveCanaryProfile({ ...canary, ...change })).toEqual({ active: reason === "canary", reason });
});

it.each([
  [true, "C:\\Program Files\\Tamberlyn\\Tamberlyn.exe", true],
  [false, "C:\\Program Files\\Tamberlyn\\Tamberlyn.exe", false],
  [false, "C:\\tools\\NODE.EXE", true],
  [false, "node.exe", true],
  [false, "C:\\tools\\not-node.exe", false],
  [false, null, true],
])("a build (packaged: %s) finds a shortcut to %s: written %s", (isPackaged, existingTarget, written) => {
  expect(shouldWriteStartMenuShortcut({ isPackaged, existingTarget })).toBe(written);
});

it("gives an installed build's shortcut nothing that lies inside the packed application", () => {
  const build = {
    execPath: "/opt/tamberlyn/Tamberlyn",
    appRoot: "/opt/tamberlyn/packed",
    appId: "com.tamberlyn.desktop",
  };
  // Searching the whole object as text covers each of its fields at once, the working folder and
  // the icon included.
  expect(JSON.stringify(startMenuShortcutOptions({ ...build, isPackaged: true }))).not.toContain("packed");
  expect(startMenuShortcutOptions({ ...build, isPackaged: false }).args).toBe('"/opt/tamberlyn/packed"');
});
