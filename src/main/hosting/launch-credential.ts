import { isRecord } from "../../shared/is-record";
import { LAUNCH_FAILURES } from "../../shared/launch-failures";
import type { netFetch } from "../egress/egress";
import { proxyAdminFetch } from "../session/admin-proxy";
import { decodeJWTPayload } from "../session/token-refresh-timing";

export interface MintDesk {
  apiBase: string;
  netFetch: typeof netFetch;
  /** The administrator's token, and how one is dropped that the engine no longer knows. */
  getToken(): Promise<string | null | undefined>;
  clearToken(token: string): Promise<unknown>;
  /** The signed-in user's own. */
  getUserToken(): string | null;
}

/** Read here only to save a pointless request; the engine checks it. */
const isRoleAdminJwt = (token: string) => decodeJWTPayload(token)?.role === "admin";

function credentialIn(body: Uint8Array): string {
  let answer: unknown;
  try {
    answer = JSON.parse(new TextDecoder().decode(body));
  } catch {}
  if (isRecord(answer) && typeof answer.credential === "string" && answer.credential) return answer.credential;
  throw new Error("launch-credential mint returned no credential");
}

/** Asks the engine for the credential of one launch. Only a token that has expired makes it try the next. */
export async function mintCredential(agentId: string, desk: MintDesk): Promise<string> {
  const adminToken = await desk.getToken().catch(() => null);
  let userToken: string | null = null;
  try {
    userToken = desk.getUserToken();
  } catch {}
  const candidates = [
    ...(adminToken ? [{ token: adminToken, clearToken: desk.clearToken }] : []),
    ...(userToken && userToken !== adminToken && isRoleAdminJwt(userToken)
      ? [{ token: userToken, clearToken: async () => undefined }]
      : []),
  ];
  let status = 0;
  for (const { token, clearToken } of candidates) {
    const path = `/api/admin/agents/${encodeURIComponent(agentId)}/launch-credential`;
    const answer = await proxyAdminFetch(
      { path, method: "POST", body: "{}" },
      { base: desk.apiBase, netFetch: desk.netFetch, getToken: async () => token, clearToken },
    );
    ({ status } = answer);
    if (status === 201) return credentialIn(answer.body);
    if (status !== 401) break;
  }
  const why = status === 401 ? LAUNCH_FAILURES.expired : `mint refused (HTTP ${status})`;
  throw new Error(`launch-credential ${status === 0 ? `mint refused (${LAUNCH_FAILURES.noSession})` : why}`);
}
