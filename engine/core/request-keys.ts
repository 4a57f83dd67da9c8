import { createHash } from "node:crypto";
import type { Store } from "./store";

export const isRequestKey = (value: unknown): value is string =>
  typeof value === "string" && /^[\w.-]{1,128}$/.test(value);

/** Two requests with one key must say the same: this text is equal for them. */
export const fingerprint = (content: unknown): string =>
  createHash("sha256").update(JSON.stringify(content)).digest("base64url");

export interface AppliedRequest {
  fingerprint: string;
  status: number;
  answer: Record<string, unknown>;
  /** Something new, by the last part of its address. */
  made?: string | undefined;
}

/** So many are forgotten whenever one is added: together they may hold gigabytes, which takes seconds. */
const forgottenAtOnce = 100;

/** What was applied under a key, so that its repeat is not. Keys belong to one caller and one path. */
export class RequestKeys {
  constructor(private readonly store: Store) {}

  find(caller: string, path: string, key: string): AppliedRequest | undefined {
    const row = this.store.get<{ fingerprint: string; status: number; answer: string }>(
      "SELECT fingerprint, status, answer FROM request_keys WHERE caller = ? AND path = ? AND key = ?",
      caller,
      path,
      key,
    );
    return row && { ...row, answer: JSON.parse(row.answer) };
  }

  /** Without a number of minutes it is remembered for good. */
  keep(caller: string, path: string, key: string, applied: AppliedRequest, minutes: number | null): void {
    const now = Date.now();
    this.store.run(
      `DELETE FROM request_keys WHERE (caller, path, key) IN (
         SELECT caller, path, key FROM request_keys WHERE expires_at < ? LIMIT ${forgottenAtOnce})`,
      new Date(now).toISOString(),
    );
    this.store.run(
      "INSERT INTO request_keys VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)",
      caller,
      path,
      key,
      applied.fingerprint,
      applied.status,
      JSON.stringify(applied.answer),
      new Date(now).toISOString(),
      minutes === null ? null : new Date(now + minutes * 60_000).toISOString(),
      applied.made ?? null,
    );
  }

  /** It is gone: whoever makes the same again, even under the same key, gets a new one. */
  forgetMade(made: string): void {
    this.store.run("DELETE FROM request_keys WHERE made = ?", made);
  }
}
