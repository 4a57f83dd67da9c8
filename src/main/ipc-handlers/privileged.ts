/*
 * Answers the pages' requests for administrator rights, for agents launched on this machine, for
 * app secrets and for the approvals stream. Tokens are read here in the main process and passed on
 * to the engine calls, so a page learns whether a token is present and when it expires, but is not
 * handed the token. Two counters guard the waits: the session number and the count of admin
 * attempts are noted before a wait and compared after it.
 */
import type { HandlerRegistry, RequestEvent } from "../../shell";
import { netFetch } from "../egress/egress";
import { ENGINE_URL } from "../egress/engine-url";
import { failureSentence } from "../egress/failure-sentence";
import { startAgentLauncher } from "../hosting/agent-launcher";
import { probeHostReadiness } from "../hosting/host-readiness";
import { requestReset, sessionSummary, sweepSessions } from "../hosting/host-sessions";
import { closeApprovalsStream, openApprovalsStream } from "../realtime/approvals-stream";
import * as appSecrets from "../secrets/app-secret-store";
import { loginAdmin, proxyAdminFetch } from "../session/admin-proxy";
import * as adminToken from "../session/admin-token";
import { currentSession } from "../session/session-counter";
import { expiryOf } from "../session/token-refresh-timing";
import { assertTrustedAdminRenderer, type GetMainWindow } from "../windows/main-window-rule";
import { answerPages } from "./answer-pages";
import { materializeApp } from "./app-materialize";
import { CREWLINE_APP, handBearerToShell } from "./crewline-bearer";

/** The requests that need a credential which no page may see. The host does the work; the answer carries none. */
export function registerPrivilegedIpc(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  // Requests registered through this answer are also checked by assertTrustedAdminRenderer against
  // the main window.
  const answer = answerPages(registry, (event) => assertTrustedAdminRenderer(event, getMainWindow));

  const { getToken, clearToken } = adminToken;
  /** Another number once somebody has asked for these rights again, or has ended them. */
  let adminAttempt = 0;
  answer("adminLogin", (_event, secret) => {
    const session = currentSession();
    // The newest attempt wins. If a first login holds 1 and a second raises the count to 2, the
    // first finds 1 !== 2 when its token arrives and does not store it.
    const attempt = ++adminAttempt;
    // Whoever signs out while the engine answers must not leave the next user an administrator's rights.
    const isWanted = () => session === currentSession() && attempt === adminAttempt;
    // Checked at the moment of storing, not when the login starts, because the engine's answer
    // lies in between. An unwanted token is reported as not stored.
    const setToken = async (token: string) => (isWanted() ? adminToken.setToken(token) : { ok: false as const });
    return loginAdmin(secret, { base: ENGINE_URL, netFetch, setToken }).catch((error) => {
      throw new Error(failureSentence(error));
    });
  });
  answer("adminFetch", (_event, request) =>
    proxyAdminFetch(request, { base: ENGINE_URL, netFetch, getToken, clearToken }),
  );
  answer("clearAdminToken", () => {
    // Raised before the token is cleared, so a login still waiting for the engine cannot put a new
    // one back afterwards.
    adminAttempt++;
    return clearToken();
  });
  answer("adminTokenStatus", async () => {
    const token = await getToken();
    const expiresAt = token ? expiryOf(token) : null;
    // expiresAt is left out altogether when there is no token or its expiry cannot be told, so a
    // page must not count on the field.
    return { ...adminToken.status(), present: !!token, ...(expiresAt !== null && { expiresAt }) };
  });

  const launcher = startAgentLauncher();
  answer("agentLaunchHere", (_event, ...args) => launcher.launchAgentHere(...args));
  answer("agentLaunchStatus", (_event, agentId) => launcher.localLaunchStatus(agentId));
  answer("agentLaunchStop", (_event, agentId) => launcher.stopLocalLaunch(agentId));
  answer("agentHostSessions", (_event, agentId, action) => {
    if (action === "reset") return requestReset(agentId);
    if (action === "sweep") return sweepSessions(agentId);
    // Reached for any action other than the two above, and also when none is given: the request
    // then just reports.
    return { ok: true, ...sessionSummary(agentId) };
  });
  answer("agentHostReadiness", () => probeHostReadiness());

  // Wraps the calls that change a secret. The shell gets the bearer anew after the change has
  // succeeded, and just when the first argument, the app's id, is CREWLINE_APP; if the change
  // fails, the error goes to the page and nothing is handed over.
  const change =
    <Args extends unknown[], Answer>(act: (...args: Args) => Promise<Answer>) =>
    async (_event: RequestEvent, ...args: Args) => {
      const result = await act(...args);
      if (args[0] === CREWLINE_APP) await handBearerToShell();
      return result;
    };
  answer("appSecretSet", change(appSecrets.setToken));
  answer("appSecretClear", change(appSecrets.clearToken));
  answer("appSecretClearApp", change(appSecrets.clearApp));
  answer("appSecretHas", (_event, appId, serverId) => appSecrets.hasToken(appId, serverId));
  answer("appMaterialize", (_event, appId) => materializeApp(appId));

  answer("openApprovalsStream", async () => {
    // Noted before the token is read. A sign-out leaves the admin token in place, so finding one
    // does not prove that the same user is still there.
    const session = currentSession();
    const token = await getToken();
    // Whoever signs out while the store is read must not leave a stream behind.
    if (!token || session !== currentSession()) return { ok: false, error: "No admin token" };
    return openApprovalsStream(token, ENGINE_URL);
  });
  answerPages(registry)("closeApprovalsStream", closeApprovalsStream);
}
