import { randomInt } from "node:crypto";
import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { newSecret } from "./ids";

const secrets = z.object({ tokenKey: z.string(), adminSecret: z.string(), password: z.string() });
export type Secrets = z.infer<typeof secrets>;

const letters = "abcdefghjkmnpqrstuvwxyz23456789";
const word = () => Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join("");
/** For people to type; three words are as hard to guess as a good password. */
export const wordsToType = (count: number): string => Array.from({ length: count }, word).join("-");

export class DamagedSecrets extends Error {}

/** Null for a file that does not hold what it should. */
export function readKept<Shape extends z.ZodType>(file: string, shape: Shape): z.infer<Shape> | null {
  const text = readFileSync(file, "utf8");
  try {
    return shape.parse(JSON.parse(text));
  } catch {
    return null;
  }
}

/**
 * Made at the first start. The password of the sample people and the administrator's secret are kept readable, so that
 * each start can print them again: this engine stands in for a real one on a developer's machine.
 */
export function readSecrets(folder: string): Secrets {
  const file = join(folder, "secrets.json");
  if (existsSync(file)) {
    const kept = readKept(file, secrets);
    // New ones would lock everybody out, and end every session.
    if (!kept) throw new DamagedSecrets();
    return kept;
  }
  const made: Secrets = {
    tokenKey: newSecret(),
    adminSecret: wordsToType(5),
    password: wordsToType(3),
  };
  writePrivateFile(file, made);
  return made;
}

/** Only its owner can read it, and it is there whole or not at all, also on a full disk. */
export function writePrivateFile(file: string, content: object): void {
  writeFileSync(`${file}.new`, `${JSON.stringify(content, null, 2)}\n`, { mode: 0o600 });
  renameSync(`${file}.new`, file);
}
