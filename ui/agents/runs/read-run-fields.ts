/*
 * Reads values of unknown shape: what does not fit becomes null or is left out of the list.
 */
import { isRecord } from "@shared/is-record";

export type Fields = Record<string, unknown>;

/**
 * The limit counts entries before non-records are dropped, so fewer may come back.
 */
export const asRecords = (value: unknown, most = Number.POSITIVE_INFINITY): Fields[] =>
  Array.isArray(value) ? value.slice(0, most).filter(isRecord) : [];

export const filledText = (value: unknown): string | null => (typeof value === "string" && value ? value : null);

const LARGEST = 100_000;

/**
 * Too large a number gives null; it is not cut to LARGEST.
 */
export const integerIn = (value: unknown): number | null =>
  typeof value === "number" && Number.isInteger(value) && value >= 0 && value <= LARGEST ? value : null;

export const finite = (value: unknown): number | null =>
  typeof value === "number" && Number.isFinite(value) ? value : null;
