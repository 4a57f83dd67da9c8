import { accessSync, chmodSync, mkdirSync, mkdtempSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { readSettings } from "./shell-settings";

const disk = vi.hoisted(() => ({ isFull: (_path: string): boolean => false }));
vi.mock("node:fs", async (load) => {
  const fs = await load<typeof import("node:fs")>();
  const mkdtempSync = (path: string) => {
    if (disk.isFull(path)) throw new Error("ENOSPC: no space left on device");
    return fs.mkdtempSync(path);
  };
  return { ...fs, mkdtempSync };
});

const root = mkdtempSync(join(tmpdir(), "shell-settings-"));
afterEach(() => {
  disk.isFull = () => false;
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true, force: true });
});

const start = (userData: string, env: NodeJS.ProcessEnv = {}) =>
  readSettings({ isPackaged: false, appRoot: ".", version: "1", env: { QOR_USER_DATA: userData, ...env } });

test.skipIf(process.platform === "win32")("a data folder that was made by hand is closed to others", () => {
  const [own, shared] = [join(root, "own"), join(root, "shared")];
  for (const folder of [own, shared]) mkdirSync(folder, { recursive: true });
  chmodSync(own, 0o755);
  chmodSync(shared, 0o1777);
  for (const folder of [own, shared]) start(folder);
  expect([own, shared].map((folder) => statSync(folder).mode & 0o7777)).toEqual([0o700, 0o1777]);
});

test("a temporary folder that is gone is replaced, and one whose path is too long for the browser", () => {
  const long = join(root, "long".repeat(15));
  mkdirSync(long, { recursive: true });
  for (const place of [join(root, "gone"), long]) {
    for (const name of ["TMPDIR", "TMP", "TEMP"]) vi.stubEnv(name, place);
    start(join(root, "own"));
    accessSync(tmpdir());
    expect(tmpdir()).not.toBe(place);
  }
});

test("on a full disk, temporary folders are made in memory", () => {
  for (const name of ["TMPDIR", "TMP", "TEMP"]) vi.stubEnv(name, "");
  const inMemory = join(root, "run");
  mkdirSync(inMemory, { recursive: true });
  disk.isFull = (path) => !path.startsWith(inMemory);
  start(join(root, "own"), { XDG_RUNTIME_DIR: inMemory });
  expect(tmpdir()).toBe(inMemory);
});
