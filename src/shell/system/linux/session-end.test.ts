/*
 * Tries `hasSessionEnded` on real sockets and a key file in a temporary folder. The setup leaves
 * one socket file without a listener and one with, so each row needs only file names to describe a
 * session.
 */
import { mkdtempSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { hasSessionEnded } from "./session-end";

const folder = mkdtempSync(join(tmpdir(), "session-"));
const server = createServer();
const listen = (name: string) => new Promise<void>((resolve) => server.listen(join(folder, name), resolve));

beforeAll(async () => {
  // As a server that crashed leaves it behind.
  await listen("before");
  // Closing a server removes the socket file under the name it listened on, so the file has to
  // move first to outlast it.
  renameSync(join(folder, "before"), join(folder, "crashed"));
  await new Promise((resolve) => server.close(resolve));
  await listen("running");
  writeFileSync(join(folder, "key"), "");
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

test.skipIf(process.platform === "win32").each([
  ["running", "key", false],
  ["crashed", "key", true],
  ["missing", "key", true],
  ["running", "missing", true],
])("with a display that is %s and a key file that is %s, the session's end is %s", async (display, key, hasEnded) => {
  const env = { XDG_RUNTIME_DIR: folder, WAYLAND_DISPLAY: display, XAUTHORITY: join(folder, key) };
  expect(await hasSessionEnded(env)).toBe(hasEnded);
});
