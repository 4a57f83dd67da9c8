import { bridge, localStore } from "@core";
import { appEntries, appStorage } from "./app-storage";

/** Where a server of an app is, and which address the engine was last told. */
const addressKey = (serverId: string) => `mcp.${serverId}.url`;
const registeredKey = (serverId: string) => `mcp.${serverId}.registeredUrl`;
const ADDRESS_KEY = /^mcp\.(.+)\.url$/;
/** Earlier versions kept the token itself in the page's storage. */
const LEGACY_TOKEN_KEY = /^mcp\.(.+)\.token$/;
const MIGRATED = "qor.mcp.registered.migrated";

/** The app's servers that have an address of their own. */
export const listPerInstallMcpIds = (appId: string): string[] =>
  appEntries().flatMap((entry) => (entry.appId === appId && ADDRESS_KEY.exec(entry.key)?.[1]) || []);

export const keepMcpAddress = (appId: string, serverId: string, url: string): boolean =>
  appStorage(appId).set(addressKey(serverId), url);

export const mcpAddress = (appId: string, serverId: string): string | null =>
  appStorage(appId).get(addressKey(serverId));

const isRegistered = (appId: string, serverId: string) =>
  appStorage(appId).get(registeredKey(serverId)) === mcpAddress(appId, serverId);

/** Whether the engine knows every address as it is now. */
export const isMcpRegistrationCurrent = (appId: string): boolean =>
  listPerInstallMcpIds(appId).every((serverId) => isRegistered(appId, serverId));

export function markMcpRegistered(appId: string): void {
  for (const serverId of listPerInstallMcpIds(appId))
    appStorage(appId).set(registeredKey(serverId), mcpAddress(appId, serverId));
}

/** Earlier versions registered an address without noting it. Gives the servers for which that was made up for. */
export function backfillMcpRegistered(appId: string): string[] {
  const { get, set } = appStorage(appId);
  return listPerInstallMcpIds(appId).filter(
    (serverId) => get(registeredKey(serverId)) === null && set(registeredKey(serverId), mcpAddress(appId, serverId)),
  );
}

export const isMcpMigrationDone = (): boolean => localStore.get(MIGRATED) === "1";
export const markMcpMigrationDone = (): void => void localStore.set(MIGRATED, "1");

export const hasAppSecret = async (appId: string, serverId: string): Promise<boolean> =>
  (await bridge()
    ?.appSecretHas?.(appId, serverId)
    .catch(() => false)) ?? false;

/** Hands the tokens that lie open in the page's storage to the host. One that it cannot take waits for the next start. */
export async function migrateLegacyAppTokens(): Promise<{ migrated: number }> {
  let migrated = 0;
  for (const { appId, key } of appEntries()) {
    const [, serverId] = LEGACY_TOKEN_KEY.exec(key) ?? [];
    const token = serverId ? appStorage(appId).get(key) : null;
    if (!serverId || token === null) continue;
    const isKept =
      !token ||
      (await hasAppSecret(appId, serverId)) ||
      (
        await bridge()
          ?.appSecretSet?.(appId, serverId, token)
          .catch(() => ({ ok: false }))
      )?.ok === true;
    if (!isKept) continue;
    appStorage(appId).set(key, null);
    if (token) migrated++;
  }
  return { migrated };
}
