import { randomBytes } from "node:crypto";

/** Long and random: some ids are the only key to what they name. */
export const newId = (prefix: string): string => `${prefix}_${randomBytes(16).toString("hex")}`;

export const newSecret = (): string => randomBytes(32).toString("base64url");

/** The name by which a person is mentioned. The client builds the same one. */
export const handleOf = (name: string): string => name.trim().toLowerCase().replace(/\s/g, "-").replaceAll(".", "");

/** A slug for links: letters a to z, digits and "-". */
export function slugOf(name: string, fallback: string): string {
  const slug = name
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replaceAll("ß", "ss")
    .replace(/[^a-z0-9]+/g, "-")
    .slice(0, 72)
    .replace(/^-+|-+$/g, "");
  return slug || fallback;
}
