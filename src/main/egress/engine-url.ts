import { PRODUCTION_ENGINE_URL } from "../../shared/origins";
import type { Environment } from "../../shared/reserved-env-keys";
import { desktop } from "../../shell";

export const PROD_ENGINE_URL = PRODUCTION_ENGINE_URL;

/** Plain http is good enough only where the traffic never leaves the machine. */
const LOOPBACK_HOSTS = ["localhost", "127.0.0.1"];

/** The origin of an acceptable engine address, or null. */
export function validateEngineUrl(raw: unknown): string | null {
  if (typeof raw !== "string" || !URL.canParse(raw.trim())) return null;
  const url = new URL(raw.trim());
  if (url.username || url.password) return null;
  const secure = url.protocol === "https:" || (url.protocol === "http:" && LOOPBACK_HOSTS.includes(url.hostname));
  return secure ? url.origin : null;
}

/** A packaged build ignores its environment, so that nothing around it can change where it connects. */
export function resolveEngineUrl(environment: Environment | null | undefined, packaged: boolean): string {
  if (packaged) return PROD_ENGINE_URL;
  return validateEngineUrl(environment?.QOR_ENGINE_URL) ?? PROD_ENGINE_URL;
}

export function toWsUrl(httpUrl: string): string {
  return httpUrl.replace(/^http/, "ws");
}

/** False where no desktop runs, as in a test. */
export function isPackagedApp(): boolean {
  try {
    return desktop().app.isPackaged;
  } catch {
    return false;
  }
}

/** Fixed when this module loads, so the desktop must be installed before any host module is imported. */
export const ENGINE_URL = resolveEngineUrl(process.env, isPackagedApp());
export const ENGINE_WS_URL = toWsUrl(ENGINE_URL);

/** The same address as the system's browser can open it: it knows no certificate of an engine on this machine. */
export function addressForBrowser(url: string): string {
  const plainUrl = isPackagedApp() ? null : validateEngineUrl(process.env.QOR_ENGINE_PLAIN_URL);
  if (!plainUrl || !URL.canParse(url)) return url;
  const { origin, pathname, search, hash } = new URL(url);
  return origin === ENGINE_URL ? plainUrl + pathname + search + hash : url;
}
