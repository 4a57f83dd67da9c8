import type { AdminTokenStatus, OkOrError } from "@shared/bridge";
import { messageOf } from "@shared/message-of";
import { ADMIN_PROXY_HEADER, adminProxy } from "./admin-proxy";
import { bridge } from "./bridge";
import { fetchWithTimeout } from "./fetch-with-timeout";
import { localStore } from "./page-storage";
import { isUserAdmin, userHeaders } from "./user-auth";

/** The host keeps the admin token; a page only knows whether there is one. */
let status: AdminTokenStatus | null = null;
let undecided: string | null = null;

const PROXIED = { [ADMIN_PROXY_HEADER]: "1" };

/** Early versions kept the token itself in the page's storage. */
const dropLegacyToken = () => localStore.set("qor-admin-token", null);

const unreachable = (migration: string): AdminTokenStatus => ({
  state: "unreachable",
  migration,
  migrationReason: null,
  present: false,
});

export const hasAdminSession = (): boolean => adminProxy.isOpen;
/** Why the last sign-in came to no decision about the secret; null when there was one. */
export const getAdminLoginFailure = (): string | null => undecided;
export const getAdminTokenStatus = (): AdminTokenStatus | null => status;

/** Opens screens, menu items and polls for administrators. The engine checks the right again at every request. */
export const canActAsAdmin = (): boolean => adminProxy.isOpen || isUserAdmin();

export function adminHeaders(): Record<string, string> {
  if (adminProxy.isOpen) return { ...PROXIED };
  return isUserAdmin() ? userHeaders() : {};
}

export const adminOrUserHeaders = (): Record<string, string> => (adminProxy.isOpen ? { ...PROXIED } : userHeaders());

export async function initAdminSession(): Promise<void> {
  dropLegacyToken();
  const ask = bridge()?.adminTokenStatus;
  try {
    status = ask ? await ask() : unreachable("no-bridge");
  } catch {
    status = unreachable("status-failed");
  }
  adminProxy.follow(status);
}

/** The secret goes to the host alone, which trades it for a token and keeps that. */
export async function loginAdminSession(secret: string): Promise<boolean> {
  undecided = null;
  try {
    if ((await bridge()?.adminLogin?.(secret))?.success) adminProxy.open();
    else adminProxy.close();
  } catch (error) {
    adminProxy.close();
    undecided = messageOf(error);
  }
  if (!adminProxy.isOpen) return false;
  try {
    status = (await bridge()?.adminTokenStatus?.()) ?? status;
    if (status?.present) adminProxy.follow(status);
  } catch {
    status = { state: "ready", migration: "session", migrationReason: null, present: true };
  }
  return true;
}

/** The session counts as ended only when the host has really removed the token. */
export async function clearAdminSession(): Promise<OkOrError> {
  dropLegacyToken();
  let answer: OkOrError;
  try {
    answer = (await bridge()?.clearAdminToken?.()) ?? { ok: true };
  } catch (error) {
    answer = { ok: false, error: messageOf(error) };
  }
  if (answer.ok) adminProxy.close();
  return answer;
}

/** Whether the admin rights really open the admin API. A refused token ends the admin session. */
export async function probeAdminSession(): Promise<boolean> {
  if (!canActAsAdmin()) return false;
  try {
    const response = await fetchWithTimeout("/api/admin/agents", {
      headers: adminHeaders(),
      _noAuthRetry: adminProxy.isOpen,
    });
    if (response.status === 401) adminProxy.close();
    return response.ok;
  } catch {
    return false;
  }
}
