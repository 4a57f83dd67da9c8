import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { log } from "../egress/log";
import { createSecretStore, PROBE, type SecretStore } from "./secret-store";

/**
 * The bearer tokens of the apps' tool servers, one for each app and server. Pages store them and ask whether one is
 * there; only the host reads them.
 */

const UNAVAILABLE = "secret store unavailable";

interface AppSecretWiring {
  store: SecretStore | null;
}

const wiring: AppSecretWiring = { store: null };

export function configure(collaborators: Partial<AppSecretWiring>): void {
  Object.assign(wiring, collaborators);
}

function productionStore(): SecretStore {
  const { keychain, app } = desktop();
  return createSecretStore({
    keychainService: keychain,
    dir: app.folder("userData"),
    blobName: "app-secrets.v1.json",
    lockName: "app-secrets.v1.lock",
  });
}

/** Null when the store cannot take or give secrets now. */
async function readyStore(): Promise<SecretStore | null> {
  try {
    wiring.store ??= productionStore();
    await wiring.store.prepare();
    return wiring.store.probe() === PROBE.READY ? wiring.store : null;
  } catch {
    return null;
  }
}

const isId = (id: unknown): id is string => typeof id === "string" && id !== "";
/** Encoding leaves no slash inside the parts, so no two pairs of ids share a key. */
const appPrefix = (appId: string) => `${encodeURIComponent(appId)}/`;
const entryKey = (appId: string, serverId: string) => appPrefix(appId) + encodeURIComponent(serverId);

function warn(operation: string, error: unknown): void {
  log.warn(`[app-secret-store] ${operation} failed: ${messageOf(error)}`);
}

/** A blank token removes the entry. */
export async function setToken(
  appId: unknown,
  serverId: unknown,
  token: unknown,
): Promise<{ ok: true } | { ok: false; error: string }> {
  if (!isId(appId) || !isId(serverId)) return { ok: false, error: "invalid app/server id" };
  const store = await readyStore();
  if (!store) return { ok: false, error: UNAVAILABLE };
  const value = typeof token === "string" ? token.trim() : "";
  try {
    if (value) await store.setSecret(entryKey(appId, serverId), value);
    else await store.deleteSecret(entryKey(appId, serverId));
    return { ok: true };
  } catch (error) {
    warn("setToken", error);
    return { ok: false, error: UNAVAILABLE };
  }
}

export async function clearToken(appId: unknown, serverId: unknown): Promise<{ ok: boolean; error?: string }> {
  if (!isId(appId) || !isId(serverId)) return { ok: false };
  const store = await readyStore();
  if (!store) return { ok: false, error: UNAVAILABLE };
  try {
    await store.deleteSecret(entryKey(appId, serverId));
    return { ok: true };
  } catch (error) {
    warn("clearToken", error);
    return { ok: false };
  }
}

export async function hasToken(appId: unknown, serverId: unknown): Promise<boolean> {
  if (!isId(appId) || !isId(serverId)) return false;
  const store = await readyStore();
  try {
    return !!store?.getSecret(entryKey(appId, serverId));
  } catch (error) {
    warn("hasToken", error);
    return false;
  }
}

export async function clearApp(appId: unknown): Promise<{ ok: boolean; cleared: number }> {
  const store = isId(appId) ? await readyStore() : null;
  if (!store || !isId(appId)) return { ok: false, cleared: 0 };
  try {
    const cleared = await store.runExclusive((section) => {
      const keys = Object.keys(section.map).filter((key) => key.startsWith(appPrefix(appId)));
      for (const key of keys) delete section.map[key];
      if (keys.length) section.write();
      return keys.length;
    });
    return { ok: true, cleared };
  } catch (error) {
    warn("clearApp", error);
    return { ok: false, cleared: 0 };
  }
}

/**
 * One app's tokens by server id, for the host alone. It raises when the store cannot tell them, so that nobody takes
 * "none readable" for "none there".
 */
export async function secretsForApp(appId: unknown): Promise<Record<string, string>> {
  if (!isId(appId)) return {};
  const store = await readyStore();
  if (!store) throw new Error(UNAVAILABLE);
  const prefix = appPrefix(appId);
  return store.runExclusive(({ map }) => {
    const secrets: [string, string][] = [];
    for (const [key, value] of Object.entries(map)) {
      if (!key.startsWith(prefix) || typeof value !== "string" || !value) continue;
      secrets.push([decodeURIComponent(key.slice(prefix.length)), value]);
    }
    return Object.fromEntries(secrets);
  });
}
