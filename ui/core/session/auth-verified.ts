import { localStore } from "./page-storage";
import { decodeTokenExpiry } from "./token-claims";

const VERIFIED_AT_KEY = "qor:auth-verified-at";
const FRESH_FOR_MS = 24 * 60 * 60 * 1000;
const EXPIRY_MARGIN_S = 60;

/** When the engine last confirmed the session. */
export function getAuthVerifiedAt(): number | null {
  const at = Number(localStore.get(VERIFIED_AT_KEY));
  return Number.isFinite(at) && at > 0 ? at : null;
}

export const stampAuthVerified = (at = Date.now()): void => void localStore.set(VERIFIED_AT_KEY, String(at));
export const clearAuthVerified = (): void => void localStore.set(VERIFIED_AT_KEY, null);

export interface SessionAge {
  token: string | null;
  hasUser: boolean;
  verifiedAtMs: number | null;
  nowMs: number;
}

/** Whether the session may pass without asking the engine first. A clock that went back makes it stale. */
export function isAuthFresh({ token, hasUser, verifiedAtMs, nowMs }: SessionAge): boolean {
  if (!token || !hasUser || verifiedAtMs === null) return false;
  const age = nowMs - verifiedAtMs;
  const expiry = decodeTokenExpiry(token);
  return age >= 0 && age <= FRESH_FOR_MS && expiry !== null && expiry > Math.floor(nowMs / 1000) + EXPIRY_MARGIN_S;
}
