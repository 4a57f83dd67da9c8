import {
  type ChildProcess,
  type SpawnOptions,
  type SpawnSyncOptions,
  type SpawnSyncReturns,
  spawn,
  spawnSync,
} from "node:child_process";
import WebSocket from "ws";
import type { Environment } from "../../shared/reserved-env-keys";
import { desktop, type HandlerRegistry, type ShellPage } from "../../shell";
import { assertNoSecret, assertNoSecretFields, assertScannableBody } from "./egress-guard";
import { buildSpawnEnv, type SpawnCapability } from "./egress-spawn-env";
import { addressForBrowser } from "./engine-url";
import { log } from "./log";

export { buildSpawnEnv, SPAWN_ENV_GRANTS, type SpawnCapability } from "./egress-spawn-env";

/**
 * The host's only way out: what leaves the process leaves through a function of this module, after the guard has read
 * exactly what will be sent. A refusal is an `EgressGuardViolation` and nothing has happened.
 */

// --- HTTP -----------------------------------------------------------------------------------------------------------

export interface FetchGuard {
  /** Names the call site that may send a registered secret in its Authorization header. */
  authorizedBearer?: string;
}

/** These steer the request and carry no content. */
const UNSCANNED_OPTIONS = ["signal", "window", "dispatcher", "agent"];

function assertCleanHeaders(headers: unknown, context: string, guard: FetchGuard): void {
  if (headers === null || headers === undefined) return;
  if (Array.isArray(headers)) {
    // Pairs: every text is looked through, and no exemption applies.
    assertNoSecretFields(headers, context);
    return;
  }
  const entries: Iterable<[unknown, unknown]> =
    headers instanceof Headers || headers instanceof Map ? headers : Object.entries(headers);
  for (const [name, value] of entries) {
    const exempt = guard.authorizedBearer && String(name).toLowerCase() === "authorization";
    if (!exempt) assertNoSecretFields({ [String(name)]: value }, context);
  }
}

export function netFetch(url: string | URL, options: RequestInit = {}, guard: FetchGuard = {}): Promise<Response> {
  const address = String(url);
  assertNoSecret(address, "netFetch url");
  const base = address.split("?", 1)[0];
  const fields: [string, unknown][] = Object.entries(options);
  for (const [name, value] of fields) {
    if (UNSCANNED_OPTIONS.includes(name)) continue;
    const context = `netFetch ${name} ${base}`;
    if (name === "headers") assertCleanHeaders(value, context, guard);
    else if (name === "body") assertScannableBody(value, context);
    else assertNoSecretFields(value, context);
  }
  return fetch(address, options);
}

// --- WebSocket ------------------------------------------------------------------------------------------------------

export const WS_OPEN = 1;

/** The client socket that `openWebSocket` gives. What leaves on it goes through `wsSend`. */
export type HostSocket = WebSocket;

export function openWebSocket(url: string | URL, protocols?: string[]): HostSocket {
  const address = String(url);
  assertNoSecret(address, "openWebSocket url");
  return protocols ? new WebSocket(address, protocols) : new WebSocket(address);
}

export type SocketFrame = string | ArrayBuffer | NodeJS.ArrayBufferView;

export function wsSend(socket: { send(data: SocketFrame): void }, data: SocketFrame): void {
  assertNoSecretFields(data, "wsSend frame");
  socket.send(data);
}

// --- Child processes ------------------------------------------------------------------------------------------------

interface ChildOptions {
  /** The host's own environment when absent. Reserved credential keys are taken out either way. */
  env?: Environment;
  extraEnv?: Environment;
  /** A program is started directly, never through a command interpreter. */
  shell?: false;
}

function assertCleanCommand(kind: string, program: string, args: readonly string[]): void {
  assertNoSecret([program, ...args].join(" "), `${kind} ${program}`);
}

export type SpawnSanitizedOptions = Omit<SpawnOptions, "env" | "shell"> &
  ChildOptions & { extraEnvCapability?: SpawnCapability };

export function spawnSanitized(
  program: string,
  args: readonly string[] = [],
  options: SpawnSanitizedOptions = {},
): ChildProcess {
  const { env, extraEnv, extraEnvCapability, ...launch } = options;
  assertCleanCommand("spawn", program, args);
  return spawn(program, args, { ...launch, env: buildSpawnEnv(env, extraEnv, extraEnvCapability) });
}

export type SpawnSyncSanitizedOptions = Omit<SpawnSyncOptions, "env" | "shell"> &
  ChildOptions & { allowExtraEnvKeys?: SpawnCapability };

export function spawnSyncSanitized(
  program: string,
  args: readonly string[] = [],
  options: SpawnSyncSanitizedOptions = {},
): SpawnSyncReturns<string | Buffer> {
  const { env, extraEnv, allowExtraEnvKeys, ...launch } = options;
  assertCleanCommand("spawnSync", program, args);
  return spawnSync(program, args, { ...launch, env: buildSpawnEnv(env, extraEnv, allowExtraEnvKeys) });
}

// --- Pages ----------------------------------------------------------------------------------------------------------

/** A page, or the window or view that shows it. */
export type PageTarget<Page> = Page | { readonly page: Page };

function pageOf<Page extends object>(target: PageTarget<Page>): Page {
  return "page" in target ? target.page : target;
}

/** True when the push was handed to the page. A frame that holds a secret is dropped whole, and the log says so. */
export function sendToRenderer(
  target: PageTarget<Pick<ShellPage, "send" | "isDestroyed">> | null | undefined,
  channel: string,
  ...args: unknown[]
): boolean {
  const page = target && pageOf(target);
  if (!page || page.isDestroyed()) return false;
  try {
    for (const arg of args) assertNoSecretFields(arg, `ipc:${channel}`);
  } catch (error) {
    log.error(`[egress] frame blocked on ${channel}:`, error instanceof Error ? error.message : error);
    return false;
  }
  page.send(channel, ...args);
  return true;
}

/**
 * From here on no handler's answer reaches a page unread, its errors included: their texts can quote a credential, as
 * the HTTP client's do for a header that it refuses. Installed before anything registers.
 */
export function guardIpcMain(registry: HandlerRegistry): void {
  const register = registry.handle.bind(registry);
  registry.handle = (channel, handler) =>
    register(channel, async (event, ...args) => {
      const context = `ipc-invoke:${channel}`;
      try {
        const result = await handler(event, ...args);
        assertNoSecretFields(result, context);
        return result;
      } catch (error) {
        if (error instanceof Error) assertNoSecret(`${error.message}\n${error.stack}`, context);
        else assertNoSecretFields(error, context);
        throw error;
      }
    });
}

export function loadUrl(target: PageTarget<Pick<ShellPage, "loadUrl">>, url: string): Promise<void> {
  assertNoSecret(url, "loadUrl url");
  return pageOf(target).loadUrl(url);
}

export function downloadUrl(target: PageTarget<Pick<ShellPage, "downloadUrl">>, url: string, name?: string): void {
  assertNoSecret(url, "downloadUrl url");
  pageOf(target).downloadUrl(url, name);
}

/** No rule about addresses here: whoever opens one decides what may be opened. */
export function openExternalUrl(url: string): Promise<void> {
  assertNoSecret(url, "openExternal url");
  return desktop().openExternal(addressForBrowser(url));
}
