/*
 * Tests the install gate on real files in a temporary folder, with a client reduced to the path of
 * its installer and an install function. The tests play the client: download announces the start,
 * writes the file and reports it as finished, and installAtQuit calls the install that the gate
 * has wrapped. Each install records the bytes it found, so a test sees what got through and not
 * only that something did. A promise can hold a verdict back, which leaves room for a quit in
 * between.
 */
import { createHash } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import type { UpdateDescriptor } from "../../shell";
import { createInstallGate, type InstallableUpdater, type InstallGate } from "./update-install-gate";
import { descriptorPublishesSha256, expectedSha256FromDescriptor, verifyDownloadedArtifact } from "./update-integrity";

const sha256 = (text: string) => createHash("sha256").update(text).digest("hex");

let folder: string;
/**
 * Where the client's installer lies at the moment; null until a test has written one.
 */
let installer: string | null;
let installed: string[];
let refusals: string[];
let updater: InstallableUpdater;
let gate: InstallGate;
/** While set, a verdict waits for it, as it does for the hash of a large file. */
let hashing: Promise<void> | null;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tamberlyn-gate-"));
  installer = null;
  installed = [];
  refusals = [];
  hashing = null;
  updater = {
    pendingInstallerPath: () => installer,
    install() {
      installed.push(readFileSync(installer ?? "", "utf8"));
      return true;
    },
  };
  gate = createInstallGate({
    updater,
    // Only the verdict after a download waits here. The check at install time is synchronous and
    // does not pass through this function, so it can decide while the verdict hangs.
    async verify(download) {
      await hashing;
      return verifyDownloadedArtifact(download);
    },
    expectedFor: (info, path) => expectedSha256FromDescriptor(info, basename(path)),
    publishesSha256: descriptorPublishesSha256,
    onRefused: (reason) => refusals.push(reason),
  });
  gate.wrapInstall();
  // The second call must change nothing, so the tests below also show that wrapping twice does no
  // harm.
  gate.wrapInstall();
});
afterEach(() => rmSync(folder, { recursive: true }));

/** The client writes the file and points at it; only then does it announce the download. */
function write(text: string, name = "setup.exe"): string {
  installer = join(folder, name);
  writeFileSync(installer, text);
  return installer;
}
/**
 * With null the file is listed without a digest, as an older feed does. Otherwise the digest is
 * that of the published text, whatever the file really holds.
 */
const descriptor = (downloadedFile: string, published: string | null): UpdateDescriptor => ({
  version: "2.0.0",
  downloadedFile,
  files: [{ url: basename(downloadedFile), ...(published !== null && { sha256: sha256(published) }) }],
});
/**
 * Keeps the client's order: start, write, announce. The file is written while the arguments of
 * onDownloaded are worked out, so it is there when the gate is called. The promise is returned at
 * once, which lets a test act before the verdict.
 */
function download(
  text: string,
  { name = "setup.exe", published = text }: { name?: string; published?: string | null } = {},
) {
  gate.onDownloadStarting();
  return gate.onDownloaded(descriptor(write(text, name), published));
}
const installAtQuit = () => updater.install(true, false);

describe("a finished download", () => {
  it("installs once its bytes are those that were published", async () => {
    expect(await download("genuine")).toMatchObject({ ok: true, skipped: false });
    expect(gate.canInstall()).toBe(true);
    expect(installAtQuit()).toBe(true);
    expect(installed).toEqual(["genuine"]);
  });

  it("is refused when they are not", async () => {
    expect(await download("forged", { published: "genuine" })).toMatchObject({ ok: false });
    expect(gate.canInstall()).toBe(false);
    expect(installAtQuit()).toBe(false);
    expect(installed).toEqual([]);
  });

  it("is refused when its file was swapped after the verdict, and installs when the genuine bytes are back", async () => {
    await download("genuine");
    write("swapped");
    // The permission belongs to the path, which has not changed, so this stays true. Only the hash
    // at the install finds the swapped bytes.
    expect(gate.canInstall()).toBe(true);
    expect(installAtQuit()).toBe(false);
    expect(refusals).toEqual([`installer sha256 ${sha256("swapped")} ≠ published ${sha256("genuine")}`]);
    // A refusal does not use up the permission: with the right bytes back at the same path, the
    // next attempt goes through.
    write("genuine");
    expect(installAtQuit()).toBe(true);
  });

  it("is refused when the client points at another file", async () => {
    await download("genuine");
    // The bytes are the same and only the name differs, so it must be the path that is refused.
    write("genuine", "other.exe");
    expect(gate.canInstall()).toBe(false);
    expect(installAtQuit()).toBe(false);
  });

  it("is refused when its file is gone", async () => {
    await download("genuine");
    rmSync(installer ?? "");
    expect(installAtQuit()).toBe(false);
    // A file that cannot be read counts as a refusal with its reason and is not thrown at the
    // client.
    expect(refusals[0]).toMatch(/^cannot hash installer at install time: ENOENT/);
  });

  it("without a path gets no permission, even from an older feed", async () => {
    // No digest is published here, which alone would let the download pass as skipped. Without a
    // path, though, there is nothing that a permission could be tied to.
    const result = await gate.onDownloaded({ version: "2.0.0" });
    expect(result).toMatchObject({ ok: false, reason: expect.stringContaining("cannot bind install permission") });
    expect(installAtQuit()).toBe(false);
  });

  it("from an older feed, which publishes no digest, installs", async () => {
    expect(await download("genuine", { published: null })).toMatchObject({ ok: true, skipped: true });
    expect(installAtQuit()).toBe(true);
  });
});

describe("a quit while the verdict still runs", () => {
  let finish: () => void;
  beforeEach(() => {
    // Runs after the outer beforeEach, which has set hashing to null. The promise stays open until
    // a test calls finish.
    hashing = new Promise((resolve) => {
      finish = resolve;
    });
  });

  it.each<[string, string, string | null, boolean]>([
    ["genuine bytes", "genuine", "genuine", true],
    ["forged bytes", "forged", "genuine", false],
    ["a feed without digests", "genuine", null, true],
  ])("decides on %s by itself", async (_, text, published, isInstalled) => {
    const verdict = download(text, { published });
    // There is no permission before the verdict, yet the install below may still go ahead, because
    // it hashes the file itself and compares it with what the feed published.
    expect(gate.canInstall()).toBe(false);
    expect(installAtQuit()).toBe(isInstalled);
    finish();
    // Waits for the verdict, so that no hashing is left running when the folder is removed.
    await verdict;
  });

  it("refuses a digest that names no downloaded file", () => {
    // This feed does publish a digest, only for another file. That must not be treated like a feed
    // without digests, whose download would install.
    gate.onDownloaded({ version: "2", downloadedFile: write("x"), files: [{ url: "other.exe", sha256: sha256("x") }] });
    expect(installAtQuit()).toBe(false);
  });

  it("leaves the verdict stale when the next download starts, and restores the file when that one fails", async () => {
    const verdict = download("genuine");
    gate.onDownloadStarting();
    expect(installAtQuit()).toBe(false);
    // The failure brings the first download back, although its verdict, begun before the second
    // start, still ends as stale. The install then relies on its own hash.
    gate.onDownloadFailed();
    finish();
    expect(await verdict).toMatchObject({ stale: true });
    expect(installAtQuit()).toBe(true);
  });

  it("grants nothing by a verdict that a newer download has overtaken", async () => {
    const older = download("older");
    // The second download overtakes the first while both verdicts are held back; finish releases
    // them together. The client now points at newer.exe, whose bytes are not the published ones.
    const newer = download("forged", { name: "newer.exe", published: "newer" });
    finish();
    expect(await older).toMatchObject({ stale: true });
    expect(await newer).toMatchObject({ ok: false });
    expect(installAtQuit()).toBe(false);
  });
});

describe("a replacement download", () => {
  it("takes the permission away while it runs; two starts and a failure give it back", async () => {
    await download("genuine");
    gate.onDownloadStarting();
    // The second start finds the permission already put aside and must not replace it with
    // nothing, or the failure would have none to give back.
    gate.onDownloadStarting();
    expect(gate.canInstall()).toBe(false);
    expect(installAtQuit()).toBe(false);
    gate.onDownloadFailed();
    expect(gate.canInstall()).toBe(true);
    expect(installAtQuit()).toBe(true);
  });

  it("that failed half-way through the same file leaves nothing to install", async () => {
    await download("genuine");
    gate.onDownloadStarting();
    // The broken download has left "genu" in place of "genuine" at the same path. Whatever the
    // failure gives back, the hash at install time no longer fits.
    write("genu");
    gate.onDownloadFailed();
    expect(installAtQuit()).toBe(false);
  });

  it("cannot install before it is announced", async () => {
    await download("genuine");
    // The client already points at next.exe, but the gate has not been told of it, and the
    // permission for setup.exe does not cover it.
    write("replacement", "next.exe");
    expect(installAtQuit()).toBe(false);
  });

  it("ends the old permission for good once it has finished", async () => {
    await download("genuine");
    const old = installer;
    await download("forged", { name: "next.exe", published: "next" });
    // A finished download replaces the old permission even when it is refused itself. A failure
    // reported afterwards must not revive it, though the old file is still there with its genuine
    // bytes.
    gate.onDownloadFailed();
    installer = old;
    expect(installAtQuit()).toBe(false);
  });

  it("gives a permission without a digest back to nobody", async () => {
    await download("genuine", { published: null });
    gate.onDownloadStarting();
    // Without a digest nobody could tell whether the broken download has touched the file, so this
    // permission is not restored as a verified one would be.
    gate.onDownloadFailed();
    expect(gate.canInstall()).toBe(false);
  });
});

it("refuses when the check itself fails, and whoever is told cannot turn that into an install", async () => {
  // Stands in for each function the gate is given, even the log and onRefused, so an error in
  // reporting a refusal is covered as well.
  const throwing = () => {
    throw new Error("disk gone");
  };
  const crashing: InstallableUpdater = { pendingInstallerPath: () => "/setup.exe", install: () => true };
  const failing = createInstallGate({
    updater: crashing,
    verify: throwing,
    expectedFor: throwing,
    publishesSha256: throwing,
    log: { warn: throwing },
    onRefused: throwing,
  });
  failing.wrapInstall();
  const result = await failing.onDownloaded({ version: "2", downloadedFile: "/setup.exe" });
  // The crash comes back as a negative verdict with its reason and not as a rejected promise.
  expect(result).toMatchObject({ ok: false, reason: "integrity check crashed: disk gone" });
  // The client's own install would return true, so false can only come from the gate's wrapper.
  expect(crashing.install(false, true)).toBe(false);
});
