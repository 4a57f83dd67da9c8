import { sanitizeText } from "@core";

export type Fields = Record<string, unknown>;

const TOKEN = /^[a-zA-Z0-9_-]{1,32}$/;

/** The name of an icon, a tone or a status. */
export const tokenOf = (value: unknown): string | undefined =>
  typeof value === "string" && TOKEN.test(value) ? value : undefined;

export const cutTo = (value: unknown, limit: number): string =>
  typeof value === "string" ? sanitizeText(value, limit) : "";

/** In tables and charts a text that is too long is a fault, and is not cut. */
export const strictText = (value: unknown, limit: number): string | undefined =>
  (typeof value === "string" && value.length <= limit && sanitizeText(value, limit)) || undefined;

/** Whether a member is left out or holds such a text; null is neither. */
export const isTextOrAbsent = (value: unknown, limit: number): boolean =>
  value === undefined || strictText(value, limit) !== undefined;

export const isFiniteNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);
