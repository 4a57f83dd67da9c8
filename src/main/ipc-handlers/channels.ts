import { setImmediate } from "node:timers/promises";
import type { ChannelCommand, ChannelListEntry, MessagePicture } from "../../shared/bridge";
import { isDraftPicture } from "../../shared/draft-names";
import type { HandlerRegistry } from "../../shell";
import { bestEffort } from "../best-effort";
import { netFetch, sendToRenderer } from "../egress/egress";
import { readRecord } from "../egress/engine-requests";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { trayUnread } from "../notifications/tray-unread";
import { setActiveChannel } from "../realtime/active-channel";
import { closeTraceStream, initExecutionStreams, openTraceStream } from "../realtime/exec-stream";
import { leaveAnswer, openAnswer, readAnswer } from "../realtime/long-answers";
import { isClientRequestId } from "../realtime/stream-cursor";
import {
  discardMessage,
  disconnectChannel,
  getConnectionStates,
  holdMessage,
  markChannelRead,
  refreshChannels,
  sendToChannel,
  unsentMessages,
} from "../realtime/ws-manager";
import { getAuth, pictureOfDraft, wholePicture } from "../store/local-store";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";
import { getPopover } from "../windows/tray-popover";
import { answerPages, take } from "./answer-pages";

const OK = { ok: true } as const;
const LIST_TIMEOUT_MS = 15_000;

/** What a page may send to a channel as it stands. The engine checks who may do it; a message has a request of its own. */
export const ALLOWED_WS_EVENTS: ReadonlySet<string> = new Set([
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
  const answer = answerPages(registry);
  answer("getChannels", listChannels);
  answer("getUnreadCounts", () => trayUnread.counts());
  answer("getConnectionStates", () => getConnectionStates());
  answer("refreshChannels", async (_event, mounting) => {
    const token = getAuth("jwt_token");
    if (!token) return { ok: false };
    await refreshChannels(token, ENGINE_URL, getMainWindow, mounting ? { slug: mounting.slug } : { force: true });
    return OK;
  });

  answer("sendMessage", (_event, slug, content, parentId, alsoSendToChannel, clientRequestId, pictures) => {
    const frame = messageFrame(content, parentId, alsoSendToChannel, clientRequestId);
    const kept = pictures?.flatMap((picture) =>
      isDraftPicture(picture.content) ? (pictureOfDraft(picture) ?? []) : picture,
    );
    if (kept?.length !== pictures?.length) return { ok: false, queued: false };
    const { sent, queued } = sendToChannel(slug, frame, kept);
    return { ok: sent, queued };
  });
  answer("getUnsentMessages", async (_event, slug, shown) => {
    const whole = new Map<string, MessagePicture | null>();
    for (const picture of unsentMessages(slug, shown).flatMap(({ pictures }) => pictures)) {
      whole.set(picture.content, wholePicture(picture));
      // Others are answered in between.
      await setImmediate();
    }
    // As they are by now: the page hears at once what the engine takes.
    return unsentMessages(slug, shown).map((message) => ({
      ...message,
      pictures: message.pictures.flatMap((picture) => whole.get(picture.content) ?? wholePicture(picture) ?? []),
    }));
  });
  answer("holdMessage", take(holdMessage));
  answer("discardMessage", take(discardMessage));
  answer("leaveChannel", take(disconnectChannel));
  answer("sendWsEvent", (_event, slug, event) => {
    if (!ALLOWED_WS_EVENTS.has(event.type)) {
      log.warn("[qor-desktop] Blocked disallowed WS event type:", event.type);
      return { ok: false, error: "Event type not allowed" };
    }
    return { ok: true, sent: sendToChannel(slug, event).sent };
  });
  answer("sendTyping", (_event, slug) => {
    sendToChannel(slug, { type: "typing" });
    return OK;
  });
  answer("sendReaction", (_event, slug, messageId, emoji) => {
    sendToChannel(slug, { type: "react", messageId, emoji });
    return OK;
  });
  answer("removeReaction", (_event, slug, messageId, emoji) => {
    sendToChannel(slug, { type: "unreact", messageId, emoji });
    return OK;
  });
  answer("markRead", take(markChannelRead));
  answer("setActiveChannel", take(showChannel));
  const closePopover = () => {
    const popover = getPopover();
    if (popover?.isVisible()) bestEffort(() => popover.hide());
    return OK;
  };
  answer("closePopover", closePopover);
  answer("navigateToChannel", (_event, slug) => {
    showChannel(slug);
    const window = liveMainWindow(getMainWindow);
    if (window) {
      window.show();
      window.focus();
      sendToRenderer(window, "qor:navigate-channel", slug);
    }
    return closePopover();
  });

  answer("openTraceStream", (_event, traceId) => {
    const token = getAuth("jwt_token");
    if (token) initExecutionStreams(token, ENGINE_URL);
    return openTraceStream(traceId);
  });
  answer("closeTraceStream", (_event, traceId) => closeTraceStream(traceId));

  answer("openAnswer", ({ page }, answerId, { path, ...request }) =>
    openAnswer(page, answerId, { ...request, url: ENGINE_URL + path }),
  );
  answer("readAnswer", (_event, answerId) => readAnswer(answerId));
  answer("leaveAnswer", take(leaveAnswer));
}

function showChannel(slug: string | null): void {
  setActiveChannel(slug);
  if (slug) markChannelRead(slug);
}

async function listChannels(): Promise<ChannelListEntry[]> {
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

type MessageArguments = [
  content: string,
  parentId?: string | null,
  alsoSendToChannel?: boolean,
  clientRequestId?: string,
];

export function messageFrame(
  ...[content, parentId, alsoSendToChannel, clientRequestId]: MessageArguments
): ChannelCommand {
  return {
    type: "message",
    content,
    ...(parentId !== undefined && { parentId }),
    ...(alsoSendToChannel && parentId ? { alsoSendToChannel } : {}),
    ...(isClientRequestId(clientRequestId) && { clientRequestId }),
  };
}
