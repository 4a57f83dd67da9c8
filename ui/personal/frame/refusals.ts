import { recordOf, textOf } from "@core";

const SESSION_EXPIRED_TEXT = "Your session expired. Sign in again, then retry.";

/** What a refused list says: the session's end, the engine's own words, or what could not be done. */
export const refusalOf =
  (action: string) =>
  (status: number, body: unknown): string =>
    status === 401
      ? SESSION_EXPIRED_TEXT
      : (textOf(recordOf(body)["error"]) ?? `Could not ${action} (HTTP ${status}).`);
