/** The last is what SQLite answers when there is no room for the small file beside its database. */
const FULL = ["ENOSPC", "EDQUOT", "SQLITE_FULL", "SQLITE_IOERR_SHMSIZE"];
const UNWRITABLE = ["EACCES", "EPERM", "EROFS", "EISDIR", "SQLITE_CANTOPEN", "SQLITE_READONLY", "SQLITE_IOERR"];

/** What keeps a program from writing; null for any other failure. */
export function diskTrouble(error: unknown): "full" | "unwritable" | null {
  if (!(error instanceof Error && "code" in error)) return null;
  const code = String(error.code);
  const is = (names: readonly string[]) => names.some((name) => code === name || code.startsWith(`${name}_`));
  if (is(FULL)) return "full";
  // What Node.js answers for a folder that cannot be made on a disk that is only read.
  const isRefusedFolder = code === "ENOENT" && "syscall" in error && error.syscall === "mkdir";
  return is(UNWRITABLE) || isRefusedFolder ? "unwritable" : null;
}
