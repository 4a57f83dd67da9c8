import * as fs from "node:fs";

/** The part of the file system that the store works with; a test may put its own in place. */
export type StoreFiles = Pick<
  typeof fs,
  "lstatSync" | "mkdirSync" | "readFileSync" | "renameSync" | "rmSync" | "writeFileSync"
>;

export const realFiles: StoreFiles = fs;

export function errorCode(error: unknown): unknown {
  return error instanceof Error && "code" in error ? error.code : undefined;
}
