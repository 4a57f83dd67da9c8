import type { ChannelCommand, SendResult } from "../../shared/bridge";
import { isRecord } from "../../shared/is-record";
import type { HandlerRegistry } from "../../shell";
import { bestEffort } from "../best-effort";
import { netFetch, sendToRenderer } from "../egress/egress";
import { readRecord } from "../egress/engine-requests";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { trayUnread } from "../notifications/tray-unread";
import { setActiveChannel } from "../realtime/active-channel";
import { closeTraceStream, initExecutionStreams, openTraceStream } from "../realtime/exec-stream";
import { isClientRequestId } from "../realtime/stream-cursor";
import {
  disconnectChannel,
  getConnectionStates,
  markChannelRead,
  refreshChannels,
  sendToChannel,
} from "../realtime/ws-manager";
import { getAuth } from "../store/local-store";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";
import { getPopover } from "../windows/tray-popover";

const OK = { ok: true };
const LIST_TIMEOUT_MS = 15_000;

/** What a page may send to a channel as it stands. The engine checks who may do it; a message has a request of its own. */
export const ALLOWED_WS_EVENTS: ReadonlySet<unknown> = new Set([
  "typing",
  "react",
  "unreact",
  "ask_user_response",
  "mark_read",
  "task_create",
  "task_update",
  "search",
  "generate_digest",
  "session_pause",
  "session_cancel",
  "session_resume",
  "block_submit",
  "message_delete",
  "message_edit",
  "agent_stop",
  "claude_permission_response",
]);

export function registerChannelsIpc(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  registry.handle("qor:get-channels", listChannels);
  registry.handle("qor:get-unread-counts", () => trayUnread.counts());
  registry.handle("qor:get-connection-states", () => getConnectionStates());
  registry.handle("qor:refresh-channels", async (_event, options: unknown) => {
    const token = getAuth("jwt_token");
    if (!token) return { ok: false };
    await refreshChannels(token, ENGINE_URL, getMainWindow, resyncOptions(options));
    return OK;
  });

  registry.handle("qor:send-message", (_event, slug: string, ...message: MessageArguments): SendResult => {
    const { sent, queued } = sendToChannel(slug, messageFrame(...message));
    return { ok: sent, queued };
  });
  registry.handle("qor:leave-channel", (_event, slug: unknown) => {
    if (typeof slug === "string" && slug) disconnectChannel(slug);
    return OK;
  });
  registry.handle("qor:send-ws-event", (_event, slug: string, event: unknown) => {
    if (!isCommand(event)) return { ok: false };
    if (!ALLOWED_WS_EVENTS.has(event.type)) {
      log.warn("[qor-desktop] Blocked disallowed WS event type:", event.type);
      return { ok: false, error: "Event type not allowed" };
    }
    return { ok: true, sent: sendToChannel(slug, event).sent };
  });
  registry.handle("qor:send-typing", (_event, slug: string) => {
    sendToChannel(slug, { type: "typing" });
    return OK;
  });
  registry.handle("qor:send-reaction", (_event, slug: string, messageId: string, emoji: string) => {
    sendToChannel(slug, { type: "react", messageId, emoji });
    return OK;
  });
  registry.handle("qor:remove-reaction", (_event, slug: string, messageId: string, emoji: string) => {
    sendToChannel(slug, { type: "unreact", messageId, emoji });
    return OK;
  });
  registry.handle("qor:mark-read", (_event, slug: string) => {
    markChannelRead(slug);
    return OK;
  });
  registry.handle("qor:set-active-channel", (_event, slug: string | null) => {
    showChannel(slug);
    return OK;
  });
  registry.handle("qor:navigate-to-channel", (_event, slug: string) => {
    showChannel(slug);
    const window = liveMainWindow(getMainWindow);
    if (window) {
      window.show();
      window.focus();
      sendToRenderer(window, "qor:navigate-channel", slug);
    }
    const popover = getPopover();
    if (popover?.isVisible()) bestEffort(() => popover.hide());
    return OK;
  });

  registry.handle("qor:open-trace-stream", (_event, traceId: unknown) => {
    if (typeof traceId !== "string" || !traceId) return { ok: false, error: "invalid traceId" };
    const token = getAuth("jwt_token");
    if (token) initExecutionStreams(token, ENGINE_URL);
    return openTraceStream(traceId);
  });
  registry.handle("qor:close-trace-stream", (_event, traceId: string) => {
    closeTraceStream(traceId);
    return OK;
  });
}

function showChannel(slug: string | null): void {
  setActiveChannel(slug);
  if (slug) markChannelRead(slug);
}

async function listChannels(): Promise<unknown[]> {
  const token = getAuth("jwt_token");
  if (!token) return [];
  try {
    const response = await netFetch(`${ENGINE_URL}/api/channels`, {
      headers: { Authorization: `Bearer ${token}` },
      signal: AbortSignal.timeout(LIST_TIMEOUT_MS),
    });
    const { channels } = await readRecord(response);
    return Array.isArray(channels) ? channels : [];
  } catch {
    return [];
  }
}

/** A channel view that mounts may share a run that is under way; everybody else has just changed the lists. */
export function resyncOptions(options: unknown): { slug: string } | { force: true } {
  const mounts = isRecord(options) && options.dedupe === true && typeof options.slug === "string";
  return mounts ? { slug: String(options.slug) } : { force: true };
}

type MessageArguments = [content: unknown, parentId?: unknown, alsoSendToChannel?: unknown, clientRequestId?: unknown];

export function messageFrame(
  ...[content, parentId, alsoSendToChannel, clientRequestId]: MessageArguments
): ChannelCommand {
  return {
    type: "message",
    content,
    ...(parentId !== undefined && { parentId }),
    ...(alsoSendToChannel === true && parentId ? { alsoSendToChannel } : {}),
    ...(isClientRequestId(clientRequestId) && { clientRequestId }),
  };
}

function isCommand(event: unknown): event is ChannelCommand {
  return isRecord(event) && !!event.type;
}
