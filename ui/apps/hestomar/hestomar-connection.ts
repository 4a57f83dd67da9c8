import {
  bridge,
  canActAsAdmin,
  createUserStore,
  failureText,
  onUserAuthCleared,
  recordOf,
  textOf,
  windowStore,
} from "@core";
import type { HestomarTunnelDown, OkOrError } from "@shared/bridge";
import { materializeApp, reconnectApp } from "../installing/install-app";
import { isMcpRegistrationCurrent, keepMcpAddress } from "../installing/mcp-registration";
import { AppRegistry, listActiveApps } from "../registry/app-registry";
import { HESTOMAR } from "../registry/built-in-apps";

const SERVER = { appId: HESTOMAR.id, serverId: "hestomar" };
/** Lasts as long as the window: the tunnel lives in the host, and outlives a reload of the page. */
const HELD = "qor:hestomarConnection";
const APPS_PATIENCE_MS = 20_000;

/** How agents reach Hestomar on this computer. */
export type HestomarConnection =
  | { status: "off" | "connecting" }
  | { status: "connected"; url: string; isDurable: boolean }
  /** It broke off; the host asks for another try by itself. */
  | { status: "down"; attempt?: number }
  | { status: "given-up" }
  | { status: "failed"; error: string };

function held(): HestomarConnection {
  try {
    const { url, isDurable } = recordOf(JSON.parse(windowStore.get(HELD) ?? "null"));
    const address = textOf(url);
    if (address) return { status: "connected", url: address, isDurable: isDurable === true };
  } catch {
    // What cannot be read is as good as none.
  }
  return { status: "off" };
}

// Before the store below begins anew.
onUserAuthCleared(() => void windowStore.set(HELD, null));
export const hestomarConnection = createUserStore<HestomarConnection>(held);

function show(connection: HestomarConnection): void {
  const { url, isDurable } = connection.status === "connected" ? connection : {};
  windowStore.set(HELD, url ? JSON.stringify({ url, isDurable }) : null);
  hestomarConnection.setState(connection, true);
}

export interface ConnectOptions {
  /** Left out, the host uses the key that it remembers. */
  adminApiKey?: string;
  remember?: boolean;
}

let connecting: Promise<OkOrError> | null = null;

async function connect({ adminApiKey, remember }: ConnectOptions): Promise<OkOrError> {
  const ask = bridge()?.hestomarAutoConnect;
  if (!ask) return { ok: false, error: "Open the desktop app to use this tool." };
  const allowedTools = HESTOMAR.mcpServers.flatMap(({ toolFilter }) => toolFilter);
  try {
    const answer = await ask({ ...SERVER, adminApiKey, remember, allowedTools });
    if (!answer.ok) return answer;
    keepMcpAddress(SERVER.appId, SERVER.serverId, answer.url);
    // The agents may know the address of the last tunnel, or its token; both are gone.
    const isKnown = isMcpRegistrationCurrent(SERVER.appId);
    const told = await (isKnown ? materializeApp(HESTOMAR) : reconnectApp(HESTOMAR));
    if (!told.ok) return told;
    // Somebody may have stopped it meanwhile, or signed out.
    if (hestomarConnection.getState().status !== "connecting") return { ok: false, error: "It was stopped." };
    show({ status: "connected", url: answer.url, isDurable: answer.durable === true });
    return { ok: true };
  } catch (error) {
    return { ok: false, error: failureText(error) };
  }
}

/** Publishes Hestomar to the agents. Whoever asks while that is under way shares its outcome. */
export function connectHestomar(options: ConnectOptions = {}): Promise<OkOrError> {
  connecting ??= (async () => {
    show({ status: "connecting" });
    const outcome = await connect(options);
    connecting = null;
    if (!outcome.ok && hestomarConnection.getState().status === "connecting")
      show({ status: "failed", error: outcome.error ?? "Hestomar could not be connected." });
    return outcome;
  })();
  return connecting;
}

async function endBy(ask: (() => Promise<OkOrError>) | undefined): Promise<OkOrError> {
  const outcome = (await ask?.()) ?? { ok: true };
  show({ status: "off" });
  return outcome;
}

export const stopHestomar = (): Promise<OkOrError> => endBy(bridge()?.hestomarTunnelStop);
/** Also forgets the key, so that nothing connects by itself any more. */
export const disableHestomar = (): Promise<OkOrError> => endBy(bridge()?.hestomarAutoConnectDisable);

/** The apps of the workspace come after the page. */
function isInstalled(): Promise<boolean> {
  const isThere = () => listActiveApps().some(({ id }) => id === HESTOMAR.id);
  if (AppRegistry.getVersion() > 0) return Promise.resolve(isThere());
  return new Promise((resolve) => {
    const answer = () => {
      clearTimeout(timer);
      stop();
      resolve(isThere());
    };
    const timer = setTimeout(answer, APPS_PATIENCE_MS);
    const stop = AppRegistry.subscribe(answer);
  });
}

/** Connects again with the key that the host remembers, once for each window. Says why it has not. */
export async function hestomarAutoReconnect({ isForced = false } = {}): Promise<string> {
  const host = bridge();
  if (!host?.hestomarAutoConnect) return "not-desktop";
  if (!canActAsAdmin()) return "not-admin";
  if (!isForced && hestomarConnection.getState().status !== "off") return "already-reconnected";
  if (!(await host.hestomarAutoConnectStatus?.().catch(() => null))?.enabled) return "no-key";
  if (!(await isInstalled())) return "not-installed";
  const outcome = await connectHestomar();
  return outcome.ok ? "reconnected" : (outcome.error ?? "failed");
}

function hearDown({ reconnect, attempt, exhausted }: HestomarTunnelDown): void {
  show(exhausted ? { status: "given-up" } : { status: "down", attempt });
  if (reconnect) void hestomarAutoReconnect({ isForced: true }).then(giveUpUnless);
}

/** Without a key to connect by itself nothing is under way any more. */
function giveUpUnless(reason: string): void {
  if (reason !== "reconnected" && hestomarConnection.getState().status === "down") show({ status: "given-up" });
}

export const watchHestomarTunnel = (): (() => void) => bridge()?.onHestomarTunnelDown?.(hearDown) ?? (() => {});
