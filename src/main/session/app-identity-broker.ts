import { endsAtSignOut } from "../boot/lifetimes";
import { discardBody } from "../egress/discard-body";
import { netFetch } from "../egress/egress";
import { readRecord } from "../egress/engine-requests";
import { ENGINE_URL } from "../egress/engine-url";
import { currentUser, getAuth } from "../store/local-store";

export { currentUser } from "../store/local-store";

/**
 * Signs the user in to the embedded tools without showing them the user's own token: each gets one that the engine mints
 * for that app alone and that ends within the hour.
 */

const DEFAULT_TTL_SECONDS = 600;
const MIN_TTL_SECONDS = 60;
const MAX_TTL_SECONDS = 3600;
/** A token with less time left than this is minted anew. */
const REUSE_MARGIN_SECONDS = 60;
const REQUEST_TIMEOUT_MS = 30_000;

interface AppToken {
  token: string;
  /** In seconds since the epoch. */
  expiresAt: number;
}

let cache = new Map<string, AppToken>();

/** Forgets every token. A mint that is under way then belongs to nobody. */
export function clearIdentity(): void {
  cache = new Map();
}
endsAtSignOut("memory", "app tokens", clearIdentity);

/** Null when nobody is signed in or the mint failed; the tool then does without. */
export async function mintAppToken(
  appId: string,
  scopes: string[] = [],
  ttlSeconds?: number,
  forceFresh = false,
): Promise<string | null> {
  const tokens = cache;
  try {
    const userToken = getAuth("jwt_token");
    const user = currentUser();
    if (!userToken || !user || !appId) return null;

    const lifetime = tokenLifetime(ttlSeconds);
    const now = Math.floor(Date.now() / 1000);
    const key = JSON.stringify([appId, user.id, lifetime]);
    if (forceFresh) tokens.delete(key);
    const known = tokens.get(key);
    if (known && known.expiresAt - now > REUSE_MARGIN_SECONDS) return known.token;

    const response = await netFetch(`${ENGINE_URL}/api/auth/app-token`, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Bearer ${userToken}` },
      body: JSON.stringify({ audience: appId, scopes, ttlSeconds: lifetime }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    if (!response.ok) {
      discardBody(response);
      return null;
    }
    const { token, expiresIn } = await readRecord(response);
    if (typeof token !== "string" || !token || tokens !== cache) return null;
    tokens.set(key, { token, expiresAt: now + (Number(expiresIn) || lifetime) });
    return token;
  } catch {
    return null;
  }
}

function tokenLifetime(seconds: unknown): number {
  const asked = Math.trunc(Number(seconds) || DEFAULT_TTL_SECONDS);
  return Math.min(Math.max(asked, MIN_TTL_SECONDS), MAX_TTL_SECONDS);
}
