/*
 * Checks that the first use of a partition removes its old profile folder unless the name begins
 * with `persist:`, with leftover folders made by hand in a temporary place.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { Partitions } from "./partitions";

test("what a crash left of a passing partition is gone before it is used again", () => {
  const folder = mkdtempSync(join(tmpdir(), "tamberlyn-partitions-"));
  const options = { browserPath: null, engineKey: "test", isDark: () => false };
  const partitions = new Partitions(folder, options);
  // Folders carry the encoded partition name, so each `:` is `%3A` on the disk.
  const left = ["chats-2", "persist%3Atool%3Aa"].map((name) => join(folder, name));
  for (const path of left) mkdirSync(path);
  for (const partition of ["chats-2", "persist:tool:a"]) partitions.browserOf(partition);
  expect(left.map((path) => existsSync(path))).toEqual([false, true]);
  rmSync(folder, { recursive: true });
});
