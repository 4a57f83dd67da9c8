import { bridge } from "../session";

export const noKeychainText = (what: string) => `This device has no usable keychain, so ${what} cannot be saved.`;

/** After a reset of the key ring nobody can read what was kept in `file` before. */
export const lockedStorageText = (what: string, file: string) =>
  `Secure storage on this device is locked, so ${what} cannot be saved. Restart the application; if that does not help, delete ${file} in its data folder.`;

/** Has the host keep the token of a server for an app. Rejects with what the user can do about a refusal. */
export async function keepAppToken(appId: string, serverId: string, token: string): Promise<void> {
  const answer = await bridge()?.appSecretSet?.(appId, serverId, token);
  if (answer?.ok) return;
  if (answer?.error !== "secret store unavailable")
    throw new Error(answer?.error || "This computer could not keep the token.");
  const status = await bridge()?.adminTokenStatus?.();
  throw new Error(
    status?.state === "unreachable"
      ? noKeychainText("the token")
      : lockedStorageText("the token", "app-secrets.v1.json"),
  );
}
