import { constants, type Dirent } from "node:fs";
import type { FileHandle } from "node:fs/promises";
import type { CodeAnswer, CodeDirEntry, CodeDirListing, CodeFileReadResult } from "../../shared/bridge";
import type { Bindings } from "./code-workspace-bindings";
import { isId, logRefusal, refuse, type WorkspaceDesk } from "./code-workspace-desk";
import { badSegment, looksBinary, MAX_LIST_ENTRIES, MAX_READ_BYTES } from "./code-workspace-paths";
import { resolveWithin } from "./resolve-within";

const MAX_ENTRIES_PER_ROOT = 20_000;

/** Opening a pipe would wait for somebody who writes into it. Windows has neither. */
const READ = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

/** Linux tells where something lies that is open. Elsewhere a link that comes and goes could still deceive. */
const heldPath = ({ fd }: FileHandle) => `/proc/self/fd/${fd}`;

type EntryKind = CodeDirEntry["kind"];
interface Entry {
  rel: string;
  kind: EntryKind;
}

/** Which path an entry's id stands for; pages never learn it. An id is worth something only under its own root's. */
export function createEntryTables(randomId: () => string) {
  const tables = new Map<string, Map<string, Entry>>();
  return {
    issue(rootId: string, rel: string, kind: EntryKind): string {
      const table = tables.get(rootId) ?? new Map<string, Entry>();
      tables.set(rootId, table);
      const id = randomId();
      table.set(id, { rel, kind });
      for (const oldest of table.keys()) {
        if (table.size <= MAX_ENTRIES_PER_ROOT) break;
        table.delete(oldest);
      }
      return id;
    },
    find(rootId: string, entryId: string, kind: EntryKind): Entry | null {
      const entry = tables.get(rootId)?.get(entryId);
      return entry?.kind === kind ? entry : null;
    },
    drop: (rootId: string) => void tables.delete(rootId),
  };
}

type EntryTables = ReturnType<typeof createEntryTables>;

export function createBrowsing(desk: WorkspaceDesk, openRoot: Bindings["openRoot"], entries: EntryTables) {
  const { files, rules } = desk;

  /** Null for what is not shown. */
  async function describe(rootReal: string, rel: string, entry: Dirent) {
    if (badSegment(entry.name)) return null;
    if (entry.isDirectory()) return { rel, name: entry.name, kind: "dir" as const };
    if (entry.isFile()) return { rel, name: entry.name, kind: "file" as const };
    if (!entry.isSymbolicLink()) return null;
    const target = await resolveWithin(rootReal, rel, desk);
    const status = "real" in target ? await files.stat(target.real).catch(() => null) : null;
    if (status?.isDirectory()) return { rel, name: entry.name, kind: "dir" as const };
    return status?.isFile() ? { rel, name: entry.name, kind: "file" as const, size: status.size } : null;
  }

  async function listDir(
    projectId: string,
    rootId: string,
    entryId?: string | null,
  ): Promise<CodeAnswer<CodeDirListing>> {
    const root = await openRoot(projectId, rootId);
    if (!root.ok) return root;
    let rel = "";
    if (entryId !== undefined && entryId !== null) {
      if (!isId(entryId)) return refuse("bad-request");
      const entry = entries.find(rootId, entryId, "dir");
      if (!entry) return refuse("unknown-entry");
      rel = entry.rel;
    }
    const folder = await resolveWithin(root.rootReal, rel, desk);
    if ("err" in folder) {
      logRefusal("fs-list", folder.err);
      return refuse(folder.err);
    }
    let found: Dirent[] | null;
    try {
      if (!(await files.stat(folder.real)).isDirectory()) return refuse("not-a-directory");
      found = await readFolder(folder.real);
    } catch {
      return refuse("io");
    }
    if (!found) return refuse("outside-root");
    const described = await Promise.all(
      found.map((entry) => describe(root.rootReal, rules.join(rel, entry.name), entry)),
    );
    // The first one takes some milliseconds, which no start has to spare.
    const collator = new Intl.Collator();
    const shown = described
      .filter((entry) => entry !== null)
      .sort((one, other) =>
        one.kind === other.kind ? collator.compare(one.name, other.name) : one.kind === "dir" ? -1 : 1,
      );
    // Asked for all files of a large folder, the sizes would hold up everybody else for seconds.
    const listed = await Promise.all(
      shown.slice(0, MAX_LIST_ENTRIES).map(async (entry) => {
        if (entry.kind === "dir" || "size" in entry) return entry;
        const status = await files.lstat(rules.join(folder.real, entry.name)).catch(() => null);
        return status ? { ...entry, size: status.size } : entry;
      }),
    );
    return {
      ok: true,
      entries: listed.map(({ rel, ...entry }) => ({ id: entries.issue(rootId, rel, entry.kind), ...entry })),
      truncated: shown.length > MAX_LIST_ENTRIES,
    };
  }

  /** Null when a link has taken the folder's place since it was checked. */
  async function readFolder(real: string): Promise<Dirent[] | null> {
    // Elsewhere a folder can't be held open.
    if (desk.platform !== "linux") return files.readdir(real, { withFileTypes: true });
    const handle = await files.open(real, READ);
    try {
      const held = heldPath(handle);
      return (await files.realpath(held)) === real ? await files.readdir(held, { withFileTypes: true }) : null;
    } finally {
      await handle.close().catch(() => undefined);
    }
  }

  /**
   * Between the check and the opening, a link may have taken the file's place. So the path is resolved once more, and what
   * lies there now must be what was opened. Both numbers come from handles: Windows gives a path others than a handle.
   */
  async function isWhereItShouldBe(handle: FileHandle, rootReal: string, rel: string, real: string): Promise<boolean> {
    const again = await resolveWithin(rootReal, rel, desk);
    if (!("real" in again) || again.real !== real) return false;
    if (desk.platform === "linux") return (await files.realpath(heldPath(handle))) === real;
    const other = await files.open(again.real, READ);
    try {
      const [opened, there] = await Promise.all([handle.stat({ bigint: true }), other.stat({ bigint: true })]);
      return opened.dev === there.dev && opened.ino === there.ino;
    } finally {
      await other.close().catch(() => undefined);
    }
  }

  async function readFile(projectId: string, rootId: string, entryId: string): Promise<CodeAnswer<CodeFileReadResult>> {
    const root = await openRoot(projectId, rootId);
    if (!root.ok) return root;
    if (!isId(entryId)) return refuse("bad-request");
    const entry = entries.find(rootId, entryId, "file");
    if (!entry) return refuse("unknown-entry");
    const file = await resolveWithin(root.rootReal, entry.rel, desk);
    if ("err" in file) {
      logRefusal("fs-read", file.err);
      return refuse(file.err);
    }
    const name = rules.basename(entry.rel);
    let handle: FileHandle | undefined;
    try {
      handle = await files.open(file.real, READ);
      if (!(await isWhereItShouldBe(handle, root.rootReal, entry.rel, file.real))) return refuse("outside-root");
      const status = await handle.stat();
      if (!status.isFile()) return refuse("not-a-file");
      const { size } = status;
      if (size > MAX_READ_BYTES) return { ok: true, kind: "too-large", name, size };
      const bytes = await readUpTo(handle, size);
      if (looksBinary(bytes)) return { ok: true, kind: "binary", name, size };
      return { ok: true, kind: "text", name, size, text: bytes.toString("utf8") };
    } catch {
      return refuse("io");
    } finally {
      await handle?.close().catch(() => undefined);
    }
  }

  return { listDir, readFile };
}

/** Fewer bytes when the file has shrunk since; never more, however it grows. */
async function readUpTo(handle: FileHandle, size: number): Promise<Buffer> {
  const buffer = Buffer.alloc(size);
  let filled = 0;
  while (filled < size) {
    const { bytesRead } = await handle.read(buffer, filled, size - filled, filled);
    if (bytesRead === 0) break;
    filled += bytesRead;
  }
  return buffer.subarray(0, filled);
}
