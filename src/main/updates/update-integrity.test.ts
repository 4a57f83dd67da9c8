/*
 * Settles which published SHA-256 applies to a downloaded file, and what verdict the download then
 * gets. One small file is written to a temporary folder, and its real digest serves as the
 * matching value, while a well-formed but invented one serves as the mismatch. The first group
 * asks the lookup alone and passes it bare names or paths, so nothing is read from disk; the
 * second runs the whole check, hashing included.
 */
import { createHash } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, describe, expect, it } from "vitest";
import {
  descriptorPublishesSha256,
  expectedSha256FromDescriptor,
  type FeedDescriptor,
  verifyDownloadedArtifact,
} from "./update-integrity";

/**
 * Made here and not in a hook, because the tables below read `filePath` and `digest` while the
 * tests are being collected, before hooks run.
 */
const folder = mkdtempSync(join(tmpdir(), "tamberlyn-update-"));
/**
 * The spaces matter: encoded, they become %20, so a feed's encoded name matches only if the lookup
 * decodes it.
 */
const name = "Tamberlyn Setup 9.9.9.exe";
const filePath = join(folder, name);
writeFileSync(filePath, "the installer");
afterAll(() => rmSync(folder, { recursive: true }));

const digest = createHash("sha256").update("the installer").digest("hex");
/**
 * 64 hex digits, so it counts as a usable digest and fails only in the comparison with the file's
 * bytes.
 */
const other = "b".repeat(64);

describe("which published digest applies", () => {
  // Where a row publishes two digests, `other` stands at the top level and `digest` in the entry,
  // so the result tells which one was chosen.
  it.each<[string, FeedDescriptor, string, string | null]>([
    ["the top-level one to the file that `path` names", { path: name, sha256: other }, name, other],
    ["the top-level one to no other file", { path: name, sha256: other, files: [{ url: "old.exe" }] }, "old.exe", null],
    [
      "an entry's before the top-level one",
      { path: name, sha256: other, files: [{ url: name, sha256: digest }] },
      name,
      digest,
    ],
    [
      "an entry with an encoded name",
      { files: [{ url: "Tamberlyn%20Setup%209.9.9.exe", sha256: digest }] },
      name,
      digest,
    ],
    [
      "an entry with a whole address",
      { files: [{ url: "https://x.example/a/Tamberlyn%20Setup%209.9.9.exe?v=2#x", sha256: digest }] },
      name,
      digest,
    ],
    [
      "a `path` against a Windows path",
      { path: "Tamberlyn%20Setup%209.9.9.exe", sha256: digest },
      `C:\\cache\\${name}`,
      digest,
    ],
    ["an entry by its path when it has no url", { files: [{ path: name, sha256: digest }] }, name, digest],
    ["a name with a malformed escape as it stands", { path: "100%.exe", sha256: digest }, "100%.exe", digest],
    ["none for another case of letters", { path: name.toUpperCase(), sha256: digest }, name, null],
    ["none from entries that are no list", { files: { url: name, sha256: digest } }, name, null],
  ])("%s", (_, descriptor, file, expected) => {
    // The lookup splits at both kinds of slash, so the row with the Windows path passes on any
    // platform.
    expect(expectedSha256FromDescriptor(descriptor, file)).toBe(expected);
  });

  it.each([0, 1234, "", "not-a-hash", "a".repeat(63)])("a digest of %j is published, yet fits no file", (sha256) => {
    const descriptor = { path: name, sha256 };
    // Zero and the empty string are falsy but still declared. Were they taken for absent, the feed
    // would look like an older one and its download would pass unchecked.
    expect(descriptorPublishesSha256(descriptor)).toBe(true);
    expect(expectedSha256FromDescriptor(descriptor, name)).toBeNull();
  });
});

describe("the verdict on a download", () => {
  it.each<[string, string | null, FeedDescriptor, { ok: boolean; skipped: boolean; reason: unknown }]>([
    [
      "passes the published bytes",
      filePath,
      { path: name, sha256: digest.toUpperCase() },
      { ok: true, skipped: false, reason: null },
    ],
    [
      "refuses other bytes",
      filePath,
      { path: name, sha256: other },
      { ok: false, skipped: false, reason: `sha256 mismatch: expected ${other}, got ${digest}` },
    ],
    [
      "lets an older feed's download through unchecked",
      filePath,
      { path: name, files: [{ url: name, sha512: "x" }] },
      { ok: true, skipped: true, reason: "feed descriptor has no independent sha256 yet" },
    ],
    [
      "refuses when the digest is another file's, even where the bytes would match",
      filePath,
      { files: [{ url: "Some Other Installer.exe", sha256: digest }] },
      { ok: false, skipped: false, reason: expect.stringContaining(`none matches the downloaded file "${name}"`) },
    ],
    [
      "refuses a digest that is not one",
      filePath,
      { path: name, sha256: 1234 },
      { ok: false, skipped: false, reason: expect.stringContaining("none matches") },
    ],
    [
      "refuses without a path",
      null,
      { path: name, sha256: digest },
      { ok: false, skipped: false, reason: expect.stringContaining("file path unavailable") },
    ],
    [
      "refuses a file that is gone",
      join(folder, "gone.exe"),
      { path: "gone.exe", sha256: digest },
      { ok: false, skipped: false, reason: expect.stringMatching(/^sha256 computation failed: ENOENT/) },
    ],
  ])("%s", async (_, path, info, verdict) => {
    // Leaves `actual` and `expected` uncompared. The first row passes in upper case because the
    // check lowers the published digest before it compares.
    expect(await verifyDownloadedArtifact({ filePath: path, info })).toMatchObject(verdict);
  });
});
