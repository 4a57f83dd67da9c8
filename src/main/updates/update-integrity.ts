import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { basename } from "node:path";
import { pipeline } from "node:stream/promises";
import { messageOf } from "../../shared/message-of";

/**
 * The feed's document as its parser gives it. A digest may be of any type: one made of digits alone arrives as a number.
 */
export interface FeedDescriptor {
  path?: unknown;
  /** Describes the file that `path` names, and no other. */
  sha256?: unknown;
  files?: unknown;
}

export interface VerifyResult {
  ok: boolean;
  /** The feed publishes no SHA-256 at all, so nothing was compared. */
  skipped: boolean;
  actual: string | null;
  expected: string | null;
  /** Null on a real pass. */
  reason: string | null;
}

interface FileEntry {
  url?: unknown;
  path?: unknown;
  sha256?: unknown;
}

export async function computeSha256(filePath: string): Promise<string> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(filePath), hash);
  return hash.digest("hex");
}

/** The name under which the update client stores a download that the feed names by this address or path. */
export function artifactBaseName(ref: unknown): string | null {
  if (typeof ref !== "string") return null;
  const path = ref.replace(/[?#].*$/s, "");
  return decoded(path).split(/[/\\]/).pop() || null;
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

const filesOf = (descriptor: FeedDescriptor): FileEntry[] =>
  Array.isArray(descriptor.files) ? descriptor.files.filter((entry) => entry && typeof entry === "object") : [];

const declaresSha256 = ({ sha256 }: FileEntry) => sha256 !== undefined && sha256 !== null;

const usableSha256 = ({ sha256 }: FileEntry): string | null =>
  typeof sha256 === "string" && /^[0-9a-f]{64}$/i.test(sha256) ? sha256 : null;

export function descriptorPublishesSha256(descriptor: FeedDescriptor | null | undefined): boolean {
  return !!descriptor && [descriptor, ...filesOf(descriptor)].some(declaresSha256);
}

export function expectedSha256FromDescriptor(
  descriptor: FeedDescriptor | null | undefined,
  downloadedFileName: string | null,
): string | null {
  const name = artifactBaseName(downloadedFileName);
  if (!descriptor || !name) return null;
  const entry = filesOf(descriptor).find(
    (file) => usableSha256(file) && artifactBaseName(file.url || file.path) === name,
  );
  if (entry) return usableSha256(entry);
  return artifactBaseName(descriptor.path) === name ? usableSha256(descriptor) : null;
}

/** A published digest that cannot be matched refuses; only a feed without any digest is let through unchecked. */
export async function verifyDownloadedArtifact(download: {
  filePath: string | null | undefined;
  info: FeedDescriptor | null | undefined;
}): Promise<VerifyResult> {
  const { filePath, info } = download;
  const fileName = filePath ? basename(filePath) : null;
  const expected = expectedSha256FromDescriptor(info, fileName);
  const result = { ok: false, skipped: false, actual: null, expected };
  if (!filePath || !expected) {
    if (!descriptorPublishesSha256(info))
      return { ...result, ok: true, skipped: true, reason: "feed descriptor has no independent sha256 yet" };
    return {
      ...result,
      reason: fileName
        ? `feed publishes a sha256 but none matches the downloaded file "${fileName}" — refusing to install`
        : "downloaded file path unavailable — cannot verify sha256",
    };
  }
  try {
    const actual = await computeSha256(filePath);
    if (actual === expected.toLowerCase()) return { ...result, ok: true, actual, reason: null };
    return { ...result, actual, reason: `sha256 mismatch: expected ${expected}, got ${actual}` };
  } catch (error) {
    return { ...result, reason: `sha256 computation failed: ${messageOf(error)}` };
  }
}
