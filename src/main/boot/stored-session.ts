import type { RefreshResult } from "../../shared/bridge";
import { log } from "../egress/log";
import { hasExpired } from "../session/token-refresh-timing";

export interface StoredSession {
  storedToken(): string | null;
  refreshToken(): Promise<RefreshResult>;
  /** Keeps the stored token fresh from now on. */
  scheduleTokenRefresh(): void;
  /** Opens the channels' sockets, and ends when they have been started. */
  connect(token: string): Promise<void>;
}

export interface RealtimeStart {
  /** Runs beside the loading of the pages; only `connect` waits for it. */
  prepareToken(): void;
  connect(): Promise<void>;
}

/** Brings up the sockets of the session that the last run left behind, never with a token that has run out. */
export function createRealtimeStart(session: StoredSession): RealtimeStart {
  let freshToken: Promise<string | null> = Promise.resolve(null);

  async function ensureFreshToken(token: string): Promise<string | null> {
    try {
      if (!hasExpired(token)) return token;
      log.info("[qor-desktop] Stored token expired, refreshing...");
      const { ok, invalid } = await session.refreshToken();
      if (ok) return session.storedToken();
      if (invalid) {
        log.info("[qor-desktop] Stored token invalid — user will need to re-login");
        return null;
      }
      log.warn("[qor-desktop] Token refresh transient-failed at launch; retrying in background");
      session.scheduleTokenRefresh();
    } catch {
      // The error's text would quote the token.
      log.warn("[qor-desktop] The stored token cannot be read");
    }
    return null;
  }

  return {
    prepareToken() {
      const token = session.storedToken();
      if (token) freshToken = ensureFreshToken(token);
    },
    async connect() {
      const token = await freshToken;
      // The user may have signed out meanwhile, or into another account.
      if (!token || token !== session.storedToken()) return;
      await session.connect(token);
      session.scheduleTokenRefresh();
    },
  };
}
