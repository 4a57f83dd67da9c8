/*
 * Decides what to do with each message that a widget sends over JSON-RPC, without sending or
 * drawing anything itself. A message passes the rate and breach checks, then the check of its
 * shape, then the handshake, and only after that ping and size changes. The caller keeps one state
 * object per conversation, which is changed in place, and acts on the returned outcome; null means
 * that nothing is to be done.
 */
import { isRecord } from "@shared/is-record";
import { MAX_MESSAGES, messageBreach, WINDOW_MS } from "./message-limits";

export const MCP_APP_PROTOCOL_VERSION = "2026-01-26";

/**
 * usualMin applies where the context names no minimum of its own; a context may go below it, but
 * not below min.
 */
const HEIGHT = { min: 40, usualMin: 160, max: 900 };

export interface McpAppBridgeState {
  /**
   * Moves forward only: the widget's request leads to the second phase, its notification to the
   * third.
   */
  phase: "new" | "initialize-responded" | "initialized";
  /** When the recent messages came. */
  messageTimestamps: number[];
}

export const createMcpAppBridgeState = (): McpAppBridgeState => ({ phase: "new", messageTimestamps: [] });

/** The task beside which an app shows. */
export interface TaskSurfaceTarget {
  target: "task.inspector";
  app: { id: string; name: string };
  task: { id: string; key?: string };
}

/** The search that an app is asked to answer. */
export interface CommandSurfaceTarget {
  target: "command";
  app: { id: string; name: string };
  query: string;
}

export type SurfaceTarget = TaskSurfaceTarget | CommandSurfaceTarget;

/** What a widget may know of the place in which it stands. */
export interface McpAppContext {
  theme: "light" | "dark";
  locale: string;
  timeZone: string;
  maxWidth: number;
  maxHeight: number;
  minHeight?: number;
  surface?: SurfaceTarget;
}

export type McpAppOutcome =
  | { kind: "fatal"; text: string }
  | { kind: "response"; response: object }
  | { kind: "initialized" }
  | { kind: "height"; height: number }
  | null;

type Id = string | number | null;

/**
 * Number.isFinite does not convert, so null, NaN and objects are no ids.
 */
const isId = (value: unknown): value is string | number => typeof value === "string" || Number.isFinite(value);
const held = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max);

const answer = (id: Id, result: object): McpAppOutcome => ({
  kind: "response",
  response: { jsonrpc: "2.0", id, result },
});
const refuse = (id: Id, code: number, message: string): McpAppOutcome => ({
  kind: "response",
  response: { jsonrpc: "2.0", id, error: { code, message } },
});

function isFlood(state: McpAppBridgeState, now: number): boolean {
  const last = state.messageTimestamps.at(-1) ?? now;
  // If the clock was set back, the old times lie in the future and would count as recent for too
  // long, so they are dropped.
  const recent = last > now ? [] : state.messageTimestamps.filter((at) => now - at < WINDOW_MS);
  // The present message counts too, even if it is refused later. With a limit of 60, the 60th in
  // the window passes and the 61st is a flood.
  state.messageTimestamps = [...recent, now];
  return state.messageTimestamps.length > MAX_MESSAGES;
}

function initialize(id: Id, params: unknown, state: McpAppBridgeState, context: McpAppContext): McpAppOutcome {
  if (state.phase !== "new") return refuse(id, -32600, "MCP App is already initialized");
  const { protocolVersion, appCapabilities } = isRecord(params) ? params : {};
  // A refusal here leaves the phase at "new", so the widget may ask again with the right version.
  if (protocolVersion !== MCP_APP_PROTOCOL_VERSION || !isRecord(appCapabilities)) {
    return refuse(id, -32602, `MCP Apps protocol ${MCP_APP_PROTOCOL_VERSION} is required`);
  }
  state.phase = "initialize-responded";
  const { theme, locale, timeZone, maxWidth, maxHeight, surface } = context;
  return answer(id, {
    protocolVersion: MCP_APP_PROTOCOL_VERSION,
    hostCapabilities: {
      sandbox: {
        permissions: {},
        csp: { connectDomains: [], resourceDomains: [], frameDomains: [], baseUriDomains: [] },
      },
    },
    hostInfo: { name: "qor-desktop", version: "1.0.0" },
    hostContext: {
      theme,
      locale,
      timeZone,
      userAgent: "qor-desktop",
      platform: "desktop",
      displayMode: "inline",
      availableDisplayModes: ["inline"],
      containerDimensions: {
        maxWidth: Math.max(320, Math.round(maxWidth)),
        maxHeight: held(Math.round(maxHeight), HEIGHT.usualMin, HEIGHT.max),
      },
      ...(surface && { surface }),
    },
  });
}

function heightOf(params: unknown, { maxHeight, minHeight = HEIGHT.usualMin }: McpAppContext): McpAppOutcome {
  const wanted = isRecord(params) ? params["height"] : undefined;
  if (typeof wanted !== "number" || !Number.isFinite(wanted)) return null;
  // The upper bound is settled first and then caps the lower one, so the two cannot cross. With a
  // maxHeight of 600 and no minHeight, a wish for 2000 gives 600 and a wish for 10 gives 160. With
  // a maxHeight of 100 both bounds become 100.
  const max = held(Number.isFinite(maxHeight) ? maxHeight : HEIGHT.max, HEIGHT.min, HEIGHT.max);
  return { kind: "height", height: held(Math.round(wanted), held(minHeight, HEIGHT.min, max), max) };
}

/** What the program makes of one message of a widget. Moves the state on; whatever is not named here is refused. */
export function handleMcpAppMessage(
  message: unknown,
  state: McpAppBridgeState,
  context: McpAppContext,
  now: number,
): McpAppOutcome {
  const breach = isFlood(state, now) ? "message rate exceeded 60 per 10 seconds." : messageBreach(message);
  if (breach) return { kind: "fatal", text: `MCP App bridge stopped: ${breach}` };

  if (!isRecord(message)) return refuse(null, -32600, "Invalid JSON-RPC request");
  const { jsonrpc, id, method, params } = message;
  if (jsonrpc !== "2.0") return refuse(isId(id) ? id : null, -32600, "Invalid JSON-RPC version");
  if (typeof method !== "string") {
    // A response gets no reply, not even a refusal.
    const isResponse = id !== undefined && ("result" in message || isRecord(message["error"]));
    return isResponse ? null : refuse(null, -32600, "Invalid JSON-RPC request");
  }
  if (id !== undefined && !isId(id)) return refuse(null, -32600, "Invalid JSON-RPC request");

  const asks = id !== undefined;
  if (method === "ui/initialize") return asks ? initialize(id, params, state, context) : null;
  if (method === "ui/notifications/initialized") {
    if (asks) return refuse(id, -32600, "initialized must be a notification");
    if (state.phase !== "initialize-responded") return null;
    state.phase = "initialized";
    return { kind: "initialized" };
  }
  // Before the handshake is complete, requests are refused and notifications are dropped, since a
  // message without an id expects no answer.
  if (state.phase !== "initialized") return asks ? refuse(id, -32002, "MCP App is not initialized") : null;
  if (method === "ping" && asks) return answer(id, {});
  if (method === "ui/notifications/size-changed" && !asks) return heightOf(params, context);
  return asks ? refuse(id, -32601, "Method unavailable in the read-only MCP Apps pilot") : null;
}
