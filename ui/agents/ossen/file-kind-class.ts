/**
 * Turns a file path into the tint and the short text of its badge, both taken from the ending of
 * the path. Deletion outranks the ending, and an unknown ending gets the tint dir.
 */
export type FileKindClass = "md" | "json" | "img" | "dir" | "del";

const KINDS: Record<string, FileKindClass> = {
  ...Object.fromEntries(["md", "mdx", "txt"].map((ending) => [ending, "md"])),
  ...Object.fromEntries(["json", "yaml", "yml", "toml"].map((ending) => [ending, "json"])),
  ...Object.fromEntries(["png", "jpg", "jpeg", "gif", "svg", "webp"].map((ending) => [ending, "img"])),
};

/** What follows the last dot, or the whole name. */
const endingOf = (path: string): string => path.slice(path.lastIndexOf(".") + 1);

/** The tint of a file's badge. */
export function fileKindClass(path: string, deleted: boolean): FileKindClass {
  const ending = endingOf(path).toLowerCase();
  if (deleted) return "del";
  // Plain objects inherit keys such as "constructor", so only own ones count as a known ending.
  return Object.hasOwn(KINDS, ending) ? (KINDS[ending] ?? "dir") : "dir";
}

/**
 * Cut to four letters; a path that ends in a dot has no ending and gets F.
 */
export const fileBadge = (path: string): string => endingOf(path).slice(0, 4).toUpperCase() || "F";
