/*
 * Runs the update client against a real HTTP server on the loopback address, with a temporary
 * cache folder and a shell script as the installer. The server reads `latest` and `sendInstaller`
 * at each request, so a test changes what is published by assigning them. `latest` and the marker
 * are reset before each test, but `sendInstaller` and the cache folder are not: a test that makes
 * the server misbehave puts the sender back, and one test's installer can still lie there in the
 * next.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { eventually } from "./test-shell";
import { createUpdateClient } from "./update-client";
import { downloadInstaller } from "./update-download";

const folder = mkdtempSync(join(tmpdir(), "shell-updates-"));
const marker = join(folder, "installed");
const installer = `#!/bin/sh\necho "$@" > ${marker}\n`;
let latest: object = {};
let sendInstaller = (response: ServerResponse) => void response.end(installer);
const server = createServer((request, response) => {
  if (request.url === "/feed/latest.json") response.end(JSON.stringify(latest));
  else if (request.url === "/feed/Tamberlyn%20Setup.run?v=2") sendInstaller(response);
  else response.writeHead(404).end();
});

let feed: string;
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  feed = `http://127.0.0.1:${(server.address() as AddressInfo).port}/feed`;
});
beforeEach(() => {
  // The number has to come out as the string "1234". A SHA-256 only lets the download begin;
  // without a `sha512` the bytes are not compared. The saved name is the decoded last part of the
  // path, so `%20` becomes a space and `?v=2` is dropped.
  latest = { version: "1.5.0", sha256: 1234, files: [{ url: "Tamberlyn%20Setup.run?v=2", sha256: "ab" }] };
  rmSync(marker, { force: true });
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

function start(version = "1.4.0", from: string | null = feed) {
  const quit = vi.fn();
  const client = createUpdateClient({ version, feed: from, cacheFolder: join(folder, "cache"), quit });
  // Otherwise a check that finds a version would begin the download itself, and the tests could
  // not choose when it runs.
  client.autoDownload = false;
  const events: string[] = [];
  for (const name of [
    "checking-for-update",
    "update-not-available",
    "update-available",
    "update-downloaded",
    "error",
  ] as const)
    client.on(name as "error", () => events.push(name));
  return { client, quit, events };
}

test("offers a newer version, downloads it and installs it on request, once", async () => {
  const { client, quit, events } = start();
  let requests = 0;
  sendInstaller = (response) => {
    requests++;
    response.end(installer);
  };
  const percents: number[] = [];
  client.on("download-progress", ({ percent }) => percents.push(percent));
  const downloaded = vi.fn();
  client.on("update-downloaded", downloaded);
  const [found] = await Promise.all([client.checkForUpdates(), client.checkForUpdates()]);
  expect(found).toMatchObject({ version: "1.5.0", sha256: "1234" });
  await Promise.all([client.downloadUpdate(), client.downloadUpdate()]);
  expect(requests).toBe(1);
  expect(events).toEqual(["checking-for-update", "update-available", "update-downloaded"]);
  const path = join(folder, "cache", "Tamberlyn Setup.run");
  expect(client.pendingInstallerPath()).toBe(path);
  expect(downloaded).toHaveBeenCalledWith(expect.objectContaining({ version: "1.5.0", downloadedFile: path }));
  expect(readFileSync(path, "utf8")).toBe(installer);
  // The meter reports once more when the stream ends, so even a download shorter than the
  // reporting interval reaches 100.
  expect(percents.at(-1)).toBe(100);

  client.quitAndInstall(false, true);
  expect(quit).toHaveBeenCalledTimes(1);
  await eventually(() => expect(readFileSync(marker, "utf8")).toBe("--force-run\n"));
  rmSync(marker);
  client.installAtQuit();
  // The install has cleared the wish to install at quit. The wait gives a second installer, if one
  // were started, time to write its marker.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(existsSync(marker)).toBe(false);
});

// 1.4.0 is the running version, so nothing is offered any more. 1.4.5 is still offered, but is
// older than the 1.5.0 that was fetched, which withdraws that one as well.
test.each([
  ["after its download", "1.4.0", false],
  ["for an older one that is new here, too,", "1.4.5", false],
  ["during its download", "1.4.0", true],
  ["during its download for an older one", "1.4.5", true],
])("a version that is withdrawn %s is not installed", async (_how, named, isEarly) => {
  const { client } = start();
  await client.checkForUpdates();
  const withdraw = () => {
    latest = { ...latest, version: named };
    return client.checkForUpdates();
  };
  const whole = sendInstaller;
  // The server holds the installer back until the second check is over. The download notices the
  // changed feed only once its file is complete, and then rejects.
  if (isEarly) sendInstaller = (response) => void withdraw().then(() => whole(response));
  const download = client.downloadUpdate();
  if (isEarly) await expect(download).rejects.toThrow("withdrawn");
  else await download.then(withdraw);
  sendInstaller = whole;
  expect(client.pendingInstallerPath()).toBeNull();
  expect(readdirSync(join(folder, "cache"))).toEqual([]);
  client.install = vi.fn(() => true);
  client.installAtQuit();
  expect(client.install).not.toHaveBeenCalled();
});

test("a guard that replaces install is asked on both ways, and its refusal keeps the client running", async () => {
  const { client, quit } = start();
  await client.checkForUpdates();
  await client.downloadUpdate();
  // The real `install` would clear the wish to install at quit; the mock leaves it, so
  // `installAtQuit` still asks.
  client.install = vi.fn(() => false);
  client.quitAndInstall(false, true);
  client.installAtQuit();
  expect(vi.mocked(client.install).mock.calls).toEqual([
    [false, true],
    [true, false],
  ]);
  expect(quit).not.toHaveBeenCalled();
});

test("only the installer that is still to be installed stays on the disk", async () => {
  const cache = join(folder, "cache");
  mkdirSync(cache, { recursive: true });
  writeFileSync(join(cache, "Tamberlyn-1.4.0.run"), installer);
  const { client } = start();
  await client.checkForUpdates();
  await client.downloadUpdate();
  expect(readdirSync(cache)).toEqual(["Tamberlyn Setup.run"]);
  // A new client has nothing pending, yet 1.5.0 is still offered, so the file stays. To a client
  // that is 1.5.0 itself nothing is offered, and the cache is emptied.
  await start().client.checkForUpdates();
  expect(readdirSync(cache)).toHaveLength(1);
  await start("1.5.0").client.checkForUpdates();
  expect(readdirSync(cache)).toEqual([]);
});

test("a download that breaks off leaves the earlier installer alone", async () => {
  const { client, events } = start();
  await client.checkForUpdates();
  await client.downloadUpdate();
  const before = client.pendingInstallerPath() ?? "";
  const whole = sendInstaller;
  // Four of 1000 promised bytes come before the connection drops. The rename that would replace
  // the earlier installer is never reached.
  sendInstaller = (response) => {
    response.writeHead(200, { "content-length": 1000 });
    response.write("half", () => response.destroy());
  };
  await expect(client.downloadUpdate()).rejects.toThrow();
  sendInstaller = whole;
  expect(events.at(-1)).toBe("error");
  expect(readFileSync(before, "utf8")).toBe(installer);
});

// In the first row the digest belongs to the second file, so the download is refused before any
// request. In the second the outer `sha512` applies to the first file and differs from the hash of
// what came.
test.each([
  ["another file", { files: [{ url: "Tamberlyn%20Setup.run?v=2" }, { url: "other.run", sha512: "ab" }] }],
  ["other bytes", { sha512: "ab", files: [{ url: "Tamberlyn%20Setup.run?v=2" }] }],
])("a feed whose only digest is that of %s proves no installer genuine", async (_name, described) => {
  latest = { version: "1.5.0", ...described };
  const { client } = start();
  await client.checkForUpdates();
  await expect(client.downloadUpdate()).rejects.toThrow();
  expect(client.pendingInstallerPath()).toBeNull();
});

test("what answers in place of the feed, without end, is not read to its end", async () => {
  // The notes alone fill the limit of 1,000,000 characters and the rest of the JSON exceeds it.
  // The text is otherwise a valid feed, so only the limit can reject it.
  latest = { version: "1.5.0", notes: "a".repeat(1_000_000) };
  await expect(start().client.checkForUpdates()).rejects.toThrow("The update feed cannot be read");
});

test.each([
  ["an older version", { version: "1.3.0" }, true],
  ["no feed at all", {}, false],
])("%s is no update", async (_name, described, hasFeed) => {
  latest = described;
  const { client, events } = start("1.4.0", hasFeed ? feed : null);
  await client.checkForUpdates();
  expect(events).toEqual(["checking-for-update", "update-not-available"]);
});

test("an installer that never ends is given up, and nothing of it stays on the disk", async () => {
  const whole = sendInstaller;
  sendInstaller = (response) => {
    const timer = setInterval(() => response.write("a".repeat(10_000)), 1);
    response.on("close", () => clearInterval(timer));
  };
  const endless = join(folder, "endless");
  const url = new URL(`${feed}/Tamberlyn%20Setup.run?v=2`);
  // Called directly, as the client passes no limit of its own. The eleventh piece of 10,000 brings
  // the total to 110,000, past the 100,000 allowed.
  const download = downloadInstaller({ url, folder: endless, most: 100_000, onProgress() {} });
  await expect(download).rejects.toThrow("too large");
  sendInstaller = whole;
  expect(readdirSync(endless)).toEqual([]);
});
