import { bridge, keepAppToken, localStore, onUserAuthCleared } from "@core";
import { resetCrewlineContext } from "./context";

const PROXY_KEY = "qor.crewline.useProxy";
const BASE_URL_KEY = "qor.crewline.baseUrl";
const OLD_TOKEN_KEY = "qor.crewline.token";
/** The host keeps the service's token under this name, and the shell adds it to the page's requests. */
const SECRET_OWNER = "qor.crewline";

export interface CrewlineSettings {
  /** Of a service that the page reaches by itself, without a slash at its end. */
  baseUrl: string;
  /** Only ever given to the host: what is read here is empty. */
  token: string;
}

const tidyUrl = (url: string) => url.trim().replace(/\/+$/, "");

/** Whether the boards are reached through the engine, which is how they are unless somebody has switched it off. */
export const isCrewlineProxyEnabled = (): boolean => localStore.get(PROXY_KEY) !== "0";

/** An earlier version kept the token in the page. No request goes out before the host has it. */
export async function moveOldToken(): Promise<void> {
  const token = localStore.get(OLD_TOKEN_KEY)?.trim();
  const baseUrl = readBaseUrl();
  if (!token || !baseUrl) return;
  await keepAppToken(SECRET_OWNER, baseUrl, token);
  localStore.set(OLD_TOKEN_KEY, null);
}

const readBaseUrl = () => tidyUrl(localStore.get(BASE_URL_KEY) ?? "");

export const getCrewlineSettings = (): CrewlineSettings => ({ baseUrl: readBaseUrl(), token: "" });

export const isCrewlineConfigured = (): boolean => isCrewlineProxyEnabled() || getCrewlineSettings().baseUrl !== "";

/** An empty token leaves the one that is kept for the same address. Rejects when the host refuses to keep it. */
export async function saveCrewlineSettings(settings: CrewlineSettings): Promise<void> {
  const baseUrl = tidyUrl(settings.baseUrl);
  const token = settings.token.trim();
  if (token || baseUrl !== getCrewlineSettings().baseUrl) {
    await bridge()?.appSecretClearApp?.(SECRET_OWNER);
    if (baseUrl && token) await keepAppToken(SECRET_OWNER, baseUrl, token);
  }
  localStore.set(OLD_TOKEN_KEY, null);
  localStore.set(BASE_URL_KEY, baseUrl || null);
  resetCrewlineContext();
}

// The next user must not act as the last one.
onUserAuthCleared(() => {
  bridge()
    ?.appSecretClearApp?.(SECRET_OWNER)
    .catch(() => undefined);
});
