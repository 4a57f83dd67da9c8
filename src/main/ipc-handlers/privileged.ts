import type { AdminFetchRequest, AdminTokenStatus } from "../../shared/bridge";
import type { HandlerRegistry } from "../../shell";
import {
  launchAgentHere,
  localLaunchStatus,
  probeHostReadiness,
  requestReset,
  sessionSummary,
  stopLocalLaunch,
  sweepSessions,
} from "../boot/awaited-modules";
import { netFetch } from "../egress/egress";
import { ENGINE_URL } from "../egress/engine-url";
import { failureSentence } from "../egress/failure-sentence";
import { closeApprovalsStream, openApprovalsStream } from "../realtime/approvals-stream";
import * as appSecrets from "../secrets/app-secret-store";
import { loginAdmin, proxyAdminFetch } from "../session/admin-proxy";
import * as adminToken from "../session/admin-token";
import { currentSession } from "../session/session-counter";
import { assertTrustedAdminRenderer, type GetMainWindow } from "../windows/main-window-rule";
import { materializeApp } from "./app-materialize";
import { CREWLINE_APP, handBearerToShell } from "./crewline-bearer";

/** The requests that need a credential which no page may see. The host does the work; the answer carries none. */
export function registerPrivilegedIpc(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const handle = (channel: string, operation: (...args: never[]) => unknown) =>
    registry.handle(channel, (event, ...args) => {
      assertTrustedAdminRenderer(event, getMainWindow);
      return operation(...args);
    });

  const { getToken, setToken } = adminToken;
  handle("qor:admin-login", (secret: string) =>
    loginAdmin(secret, { base: ENGINE_URL, netFetch, setToken }).catch((error) => {
      throw new Error(failureSentence(error));
    }),
  );
  handle("qor:admin-fetch", (request: AdminFetchRequest) =>
    proxyAdminFetch(request, { base: ENGINE_URL, netFetch, getToken }),
  );
  handle("qor:clear-admin-token", () => adminToken.clearToken());
  handle("qor:admin-token-status", async (): Promise<AdminTokenStatus> => {
    const present = !!(await getToken());
    return { ...adminToken.status(), present };
  });

  handle("qor:agent-launch-here", launchAgentHere);
  handle("qor:agent-host-sessions", hostSessions);
  handle("qor:agent-launch-status", localLaunchStatus);
  handle("qor:agent-launch-stop", stopLocalLaunch);
  handle("qor:agent-host-readiness", probeHostReadiness);

  const changeSecrets = (channel: string, change: (...args: never[]) => Promise<unknown>) =>
    handle(channel, async (...args) => {
      const result = await change(...args);
      if (args[0] === CREWLINE_APP) await handBearerToShell();
      return result;
    });
  changeSecrets("qor:app-secret-set", appSecrets.setToken);
  changeSecrets("qor:app-secret-clear", appSecrets.clearToken);
  changeSecrets("qor:app-secret-clear-app", appSecrets.clearApp);
  handle("qor:app-secret-has", appSecrets.hasToken);
  handle("qor:app-materialize", materializeApp);

  handle("qor:open-approvals-stream", async () => {
    const session = currentSession();
    const token = await getToken();
    // Whoever signs out while the store is read must not leave a stream behind.
    if (!token || session !== currentSession()) return { ok: false, error: "No admin token" };
    return openApprovalsStream(token, ENGINE_URL);
  });
  registry.handle("qor:close-approvals-stream", () => {
    closeApprovalsStream();
    return { ok: true };
  });
}

function hostSessions(agentId: unknown, action: unknown) {
  if (typeof agentId !== "string" || !agentId) return { ok: false };
  if (action === "reset") return requestReset(agentId);
  if (action === "sweep") return sweepSessions(agentId);
  return { ok: true, ...sessionSummary(agentId) };
}
