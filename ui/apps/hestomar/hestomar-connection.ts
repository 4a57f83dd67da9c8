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

/** What is under way; null once it is done, was stopped or broke off. */
let connecting: Promise<OkOrError> | null = null;
/** The last attempt, wanted or not: two that tell the engine at once would take each other's agents away. */
let latest: Promise<unknown> = Promise.resolve();

// Before the store below begins anew.
onUserAuthCleared(() => {
  connecting = null;
  windowStore.set(HELD, null);
});
export const hestomarConnection = createUserStore<HestomarConnection>(held);

function show(connection: HestomarConnection): void {
  if (connection.status !== "connecting") connecting = null;
  const { url, isDurable } = connection.status === "connected" ? connection : {};
  windowStore.set(HELD, url ? JSON.stringify({ url, isDurable }) : null);
  hestomarConnection.setState(connection, true);
}

export interface ConnectOptions {
  /** Left out, the host uses the key that it remembers. */
  adminApiKey?: string;
  remember?: boolean;
}

const failed = (error = "Hestomar could not be connected."): HestomarConnection => ({ status: "failed", error });

async function publish({ adminApiKey, remember }: ConnectOptions): Promise<HestomarConnection> {
  const ask = bridge()?.hestomarAutoConnect;
  if (!ask) return failed("Open the desktop app to use this tool.");
  const allowedTools = HESTOMAR.mcpServers.flatMap(({ toolFilter }) => toolFilter);
  try {
    const answer = await ask({ ...SERVER, adminApiKey, remember, allowedTools });
    if (!answer.ok) return failed(answer.error);
    keepMcpAddress(SERVER.appId, SERVER.serverId, answer.url);
    // The agents may know the address of the last tunnel, or its token; both are gone.
    const isKnown = isMcpRegistrationCurrent(SERVER.appId);
    const told = await (isKnown ? materializeApp(HESTOMAR) : reconnectApp(HESTOMAR));
    if (!told.ok) return failed(told.error);
    return { status: "connected", url: answer.url, isDurable: answer.durable === true };
  } catch (error) {
    return failed(failureText(error));
  }
}

async function connect(options: ConnectOptions, isWanted: () => boolean): Promise<OkOrError> {
  const connection = isWanted() && (await publish(options));
  // Somebody may have stopped it meanwhile, or signed out.
  if (!connection || !isWanted()) return { ok: false, error: "It was stopped." };
  show(connection);
  return connection.status === "failed" ? { ok: false, error: connection.error } : { ok: true };
}

/** Publishes Hestomar to the agents. Whoever asks while that is under way shares its outcome. */
export function connectHestomar(options: ConnectOptions = {}): Promise<OkOrError> {
  if (connecting) return connecting;
  const own: Promise<OkOrError> = latest.then(() => connect(options, () => connecting === own));
  latest = connecting = own;
  show({ status: "connecting" });
  return own;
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
  if (AppRegistry.isKnown()) return Promise.resolve(isThere());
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
