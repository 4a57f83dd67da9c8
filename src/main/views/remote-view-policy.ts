import type { PagePolicy } from "../../shell";
import { isWebUrl } from "../store/app-settings";

const LOOPBACK_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

export const isLoopbackHost = (host: unknown): boolean => LOOPBACK_HOSTS.includes(String(host ?? "").toLowerCase());

/** The origin that a tool's address names. Plain HTTP is for this computer alone. */
export function normalizeRemoteBase(value: unknown, fallback?: string): string {
  const candidate = typeof value === "string" && value.trim() ? value.trim() : fallback;
  if (!candidate || !URL.canParse(candidate)) throw new Error("invalid remote app URL");
  const { protocol, hostname, username, password, origin } = new URL(candidate);
  if (username || password) throw new Error("remote app URL must not contain credentials");
  if (protocol !== "https:" && !(protocol === "http:" && isLoopbackHost(hostname)))
    throw new Error("remote app URL must use HTTPS (loopback HTTP is allowed)");
  return origin;
}

function originOrNull(value: unknown): string | null {
  try {
    return normalizeRemoteBase(value);
  } catch {
    return null;
  }
}

/** The origins that may get the user's credentials. An entry that is no proper origin grants nothing. */
export function trustedOriginSet(defaults: readonly (string | undefined)[], configured?: string): Set<string> {
  const origins = [...defaults, ...(configured ?? "").split(/[\s,]+/)].map(originOrNull);
  return new Set(origins.filter((origin) => origin !== null));
}

export function isTrustedRemoteOrigin(value: unknown, trusted: ReadonlySet<string>): boolean {
  const origin = originOrNull(value);
  return origin !== null && trusted.has(origin);
}

export function isAllowedNavigation(url: string, allowedOrigin: string): boolean {
  return url === "about:blank" || (URL.canParse(url) && new URL(url).origin === allowedOrigin);
}

/** A tool's page stays on its own origin, opens nothing inside the client and is granted nothing. */
export function hardenRemoteView(allowedOrigin: string, openExternal: (url: string) => void): PagePolicy {
  return {
    allowNavigation: ({ url, isMainFrame }) => !isMainFrame || isAllowedNavigation(url, allowedOrigin),
    onPopup(url) {
      if (isWebUrl(url)) openExternal(url);
    },
    allowPermission: () => false,
  };
}
