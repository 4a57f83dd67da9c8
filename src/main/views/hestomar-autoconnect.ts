import type { HestomarConnectResult, HestomarTunnelDown } from "../../shared/bridge";
import { BRIDGE_SUBSCRIPTIONS } from "../../shared/bridge-channels";
import { isRecord } from "../../shared/is-record";
import { messageOf } from "../../shared/message-of";
import type { HandlerRegistry } from "../../shell";
import { endsAtQuit, endsAtSignOut } from "../boot/lifetimes";
import { discardBody } from "../egress/discard-body";
import { netFetch, type spawnSanitized } from "../egress/egress";
import { readRecordOrNothing } from "../egress/engine-requests";
import { log } from "../egress/log";
import { answerPages } from "../ipc-handlers/answer-pages";
import { CREWLINE_APP } from "../ipc-handlers/crewline-bearer";
import { setToken } from "../secrets/app-secret-store";
import { clearAuth, getAuth, setAuth, storedText } from "../store/local-store";
import { type GetMainWindow, refuseOthers } from "../windows/main-window-rule";
import { pushToWindows } from "../windows/push-to-windows";
import { HESTOMAR_BASE, hestomarRest, KEY_ROW } from "./hestomar-rest";
import { createTunnel, normalizeHost } from "./hestomar-tunnel";
import { guarded } from "./local-rest";

const TUNNEL_TOKEN_ROW = "hestomar:tunnelToken";
const TUNNEL_HOST_ROW = "hestomar:tunnelHostname";
const PROBE_TIMEOUT_MS = 3_000;
const MINT_TIMEOUT_MS = 8_000;
const DAY_SECONDS = 86_400;
const TOKEN_DAYS = 30;
const ENDED_MEANWHILE = "cloudflared exited while the connection was being set up — try again.";

interface Connection {
  url: string;
  token: string;
  isDurable: boolean;
  mintedAt: number;
}

const rememberedKey = () => storedText(KEY_ROW).trim();

function durableConfig(): { token: string; hostname: string } {
  try {
    return { token: getAuth(TUNNEL_TOKEN_ROW)?.trim() ?? "", hostname: normalizeHost(getAuth(TUNNEL_HOST_ROW) ?? "") };
  } catch (error) {
    log.warn("[hestomar] could not read durable-tunnel config:", messageOf(error));
    return { token: "", hostname: "" };
  }
}

/** True when all are gone; a key that stays would connect the tool again at the next start. */
function forget(...rows: string[]): { ok: true } | { ok: false; error: string } {
  let trouble = "";
  for (const row of rows) {
    try {
      clearAuth(row);
    } catch (error) {
      trouble = messageOf(error) || "It could not be removed.";
    }
  }
  return trouble ? { ok: false, error: trouble } : { ok: true };
}

async function isHestomarThere(): Promise<boolean> {
  try {
    const response = await netFetch(`${HESTOMAR_BASE}/health`, {
      redirect: "manual",
      signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    });
    discardBody(response);
    return response.ok;
  } catch {
    return false;
  }
}

async function mintScopedToken(adminApiKey: string, allowedTools: string[]): Promise<string> {
  const response = await netFetch(`${HESTOMAR_BASE}/api/v1/mcp/tokens`, {
    method: "POST",
    headers: { "Content-Type": "application/json", "X-API-Key": adminApiKey },
    body: JSON.stringify({
      name: "QOR auto-connect",
      ...(allowedTools.length && { allowedTools }),
      ttlSeconds: TOKEN_DAYS * DAY_SECONDS,
    }),
    redirect: "manual",
    signal: AbortSignal.timeout(MINT_TIMEOUT_MS),
  });
  const { status, ok } = response;
  if (!ok) discardBody(response);
  if (status === 401 || status === 403)
    throw new Error("Hestomar rejected the API key (a valid admin key is required).");
  if (!ok) throw new Error(`Token mint failed (HTTP ${status}).`);
  const { data } = await readRecordOrNothing(response);
  if (!isRecord(data) || typeof data.token !== "string" || !data.token)
    throw new Error("Token mint response had no token.");
  return data.token;
}

/**
 * Lets the agents use Hestomar on this computer: a tunnel to it, and a token that opens only some of its tools. The
 * administrator's key goes to the tool itself and nowhere else.
 */
export function createHestomarConnector(tellDown: (event: HestomarTunnelDown) => void, spawn?: typeof spawnSanitized) {
  let held: Connection | null = null;
  let connecting: Promise<Connection> | null = null;
  /** How often somebody asked for the tunnel's end. */
  let stops = 0;
  const tunnel = createTunnel({
    spawn,
    tellDown,
    isConnecting: () => connecting !== null,
    dropped() {
      held = null;
    },
  });

  /** Whoever comes while a connection is being made gets that one. */
  function connect(adminApiKey: string, allowedTools: string[]): Promise<Connection> {
    connecting ??= makeConnection(adminApiKey, allowedTools).finally(() => {
      connecting = null;
    });
    return connecting;
  }

  async function makeConnection(adminApiKey: string, allowedTools: string[]): Promise<Connection> {
    const before = stops;
    const goOnUnlessStopped = () => {
      if (stops === before) return;
      tunnel.kill();
      throw new Error(ENDED_MEANWHILE);
    };
    const isThere = await isHestomarThere();
    goOnUnlessStopped();
    if (!isThere) throw new Error("Hestomar is not responding at 127.0.0.1:3456 — open Hestomar first.");
    const lastsUntil = held ? held.mintedAt + (TOKEN_DAYS - 1) * DAY_SECONDS * 1000 : 0;
    if (held && tunnel.isAlive() && Date.now() < lastsUntil) return held;

    const { token: connectorToken, hostname } = durableConfig();
    let base = "";
    if (connectorToken && hostname) {
      try {
        base = await tunnel.startDurable(connectorToken, hostname);
      } catch (error) {
        goOnUnlessStopped();
        log.warn(
          "[hestomar] durable tunnel unavailable, falling back to ephemeral:",
          (messageOf(error) || "error").replaceAll(connectorToken, "…"),
        );
      }
    }
    const isDurable = base !== "";
    try {
      if (!isDurable) base = await tunnel.startQuick();
    } finally {
      goOnUnlessStopped();
    }
    const mintedAt = Date.now();
    let token: string;
    try {
      token = await mintScopedToken(adminApiKey, allowedTools);
    } catch (error) {
      tunnel.kill();
      throw error;
    }
    goOnUnlessStopped();
    if (!tunnel.isAlive()) {
      tunnel.kill();
      throw new Error(ENDED_MEANWHILE);
    }
    held = { url: `${base}/mcp`, token, isDurable, mintedAt };
    tunnel.watch();
    return held;
  }

  return {
    connect,
    stop(): void {
      stops++;
      tunnel.kill();
    },
  };
}

export function setupHestomarAutoConnect(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const connector = createHestomarConnector((event) => pushToWindows(BRIDGE_SUBSCRIPTIONS.onHestomarTunnelDown, event));
  endsAtQuit("agents", "Hestomar's tunnel", connector.stop);
  // It serves the agents of whoever opened it, and the next user would not see that it stands.
  endsAtSignOut("agents", "Hestomar's tunnel", connector.stop);

  const stranger = { ok: false as const, error: "Unauthorized IPC sender." };
  const only = (refusal: unknown) => answerPages(registry, refuseOthers(getMainWindow, refusal));
  const answer = only(stranger);

  answer("hestomarAutoConnect", async (_event, request): Promise<HestomarConnectResult> => {
    const { adminApiKey = "", allowedTools = [], remember, appId, serverId } = request;
    // Its token goes along with the page's own requests.
    if (appId === CREWLINE_APP) return stranger;
    const given = adminApiKey.trim();
    const key = given || rememberedKey();
    if (!key) return { ok: false, error: "Missing Hestomar admin API key." };
    try {
      const { url, token, isDurable } = await connector.connect(key, allowedTools);
      if (remember && given) rememberKey(given);
      const { ok } = await setToken(appId, serverId, token);
      if (!ok) return { ok: false, error: "Minted the tunnel token but could not store it securely." };
      return { ok: true, url, tokenStored: true, ...(isDurable && { durable: true }) };
    } catch (error) {
      return { ok: false, error: messageOf(error) || "Auto-connect failed." };
    }
  });
  answer("hestomarAutoConnectDisable", () => {
    connector.stop();
    return forget(KEY_ROW);
  });
  answer("hestomarTunnelStop", () => {
    connector.stop();
    return { ok: true };
  });
  answer("hestomarTunnelConfigure", (_event, options) => {
    if ("clear" in options) {
      connector.stop();
      const forgotten = forget(TUNNEL_TOKEN_ROW, TUNNEL_HOST_ROW);
      return forgotten.ok ? { ok: true, hasDurable: false } : forgotten;
    }
    const token = options.token.trim();
    const hostname = normalizeHost(options.hostname);
    if (!token || !hostname) return { ok: false, error: "Both a connector token and a hostname are required." };
    try {
      setAuth(TUNNEL_TOKEN_ROW, token);
      setAuth(TUNNEL_HOST_ROW, hostname);
    } catch (error) {
      forget(TUNNEL_TOKEN_ROW, TUNNEL_HOST_ROW);
      return { ok: false, error: messageOf(error) || "Could not store the durable-tunnel config." };
    }
    connector.stop();
    return { ok: true, hasDurable: true };
  });
  only({ enabled: false, durable: false })("hestomarAutoConnectStatus", () => {
    const { token, hostname } = durableConfig();
    return { enabled: rememberedKey() !== "", durable: Boolean(token && hostname) };
  });
  only({ ...stranger, code: "forbidden" })("hestomarRest", (_event, request) => guarded(() => hestomarRest(request)));
}

function rememberKey(key: string): void {
  try {
    setAuth(KEY_ROW, key);
  } catch {
    // The connection stands; the key is asked for again next time.
  }
}
