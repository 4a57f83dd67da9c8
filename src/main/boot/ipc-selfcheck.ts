import type { RequestChannel } from "../../shared/bridge-channels";
import { desktop } from "../../shell";
import { log } from "../egress/log";

/** Every channel on which a page can ask the host for something, in the order in which missing ones are reported. */
export const EXPECTED_INVOKE_CHANNELS: readonly RequestChannel[] = [
  // Sign-in and session
  "qor:login",
  "qor:logout",
  "qor:get-auth",
  "qor:refresh-token",
  "qor:slack-login",
  // Application version
  "app-version",
  // Administration
  "qor:admin-login",
  "qor:admin-fetch",
  "qor:clear-admin-token",
  "qor:admin-token-status",
  // App secrets
  "qor:app-secret-set",
  "qor:app-secret-clear",
  "qor:app-secret-has",
  "qor:app-secret-clear-app",
  "qor:app-materialize",
  // Local agent hosting
  "qor:agent-launch-here",
  "qor:agent-launch-status",
  "qor:agent-launch-stop",
  "qor:agent-host-readiness",
  "qor:agent-host-sessions",
  // Code workspace
  "code:status",
  "code:root-pick",
  "code:root-list",
  "code:root-list-all",
  "code:root-forget",
  "code:fs-list",
  "code:fs-read",
  "code:open-external",
  "code:root-isolation",
  "code:root-trust",
  // Local code session
  "code:session-start",
  "code:session-prompt",
  "code:session-answer",
  "code:session-cancel",
  // Channels
  "qor:get-channels",
  "qor:get-unread-counts",
  "qor:refresh-channels",
  // Messaging
  "qor:send-message",
  "qor:send-ws-event",
  "qor:send-typing",
  "qor:send-reaction",
  "qor:remove-reaction",
  "qor:mark-read",
  // Notification preferences and requests
  "qor:get-notif-prefs",
  "qor:set-channel-muted",
  "qor:set-channel-mention-only",
  "qor:get-dnd-schedule",
  "qor:set-dnd-schedule",
  "qor:get-notifications-enabled",
  "qor:set-notifications-enabled",
  "qor:notify-approval-gate",
  "qor:notify-crewline",
  "qor:notify-run",
  "qor:notify-scheduled",
  "qor:set-agent-demoted",
  "qor:get-demoted-agents",
  // Connection state and navigation
  "qor:get-connection-states",
  "qor:set-active-channel",
  "qor:navigate-to-channel",
  "qor:leave-channel",
  "qor:deep-link-ready",
  // OAuth connections
  "qor:connections-start",
  // Hestomar auto-connect
  "qor:hestomar-auto-connect",
  "qor:hestomar-tunnel-stop",
  "qor:hestomar-autoconnect-status",
  "qor:hestomar-autoconnect-disable",
  "qor:hestomar-tunnel-configure",
  // Hestomar REST proxy
  "qor:hestomar-rest",
  // Mailbox bridge
  "qor:mailbox-rest",
  "qor:mailbox-set-token",
  "qor:mailbox-token-status",
  // Cloud browser viewer
  "qor:computer-view-open",
  "qor:computer-view-input",
  "qor:computer-view-close",
  // Execution traces
  "qor:open-trace-stream",
  "qor:close-trace-stream",
  // Approvals stream
  "qor:open-approvals-stream",
  "qor:close-approvals-stream",
  // Updater
  "updater-state",
  "updater-check",
  "updater-download",
  "updater-install",
  // Shell utilities
  "qor:open-external",
  "qor:open-external-link",
  "qor:write-clipboard",
  // Theme
  "qor:set-theme-mode",
  // Boot marks
  "qor:boot-mark",
  // N8n view
  "qor:n8n-view-mount",
  "qor:n8n-view-bounds",
  "qor:n8n-view-hide",
  "qor:n8n-view-load",
  "qor:n8n-view-reload",
  "qor:n8n-chat-show",
  "qor:n8n-chat-hide",
  // Skarvel view
  "qor:skarvel-view-mount",
  "qor:skarvel-view-bounds",
  "qor:skarvel-view-hide",
  "qor:skarvel-view-load",
  "qor:skarvel-view-reload",
  "qor:skarvel-set-seed",
  "qor:skarvel-get-seed",
  "qor:skarvel-chat-show",
  "qor:skarvel-chat-hide",
  // Loomcart view
  "qor:loomcart-view-mount",
  "qor:loomcart-view-bounds",
  "qor:loomcart-view-hide",
  "qor:loomcart-view-load",
  "qor:loomcart-view-reload",
  "qor:loomcart-chat-show",
  "qor:loomcart-chat-hide",
  "qor:loomcart-set-login",
  "qor:loomcart-login-status",
  // Wiki view
  "qor:wiki-view-mount",
  "qor:wiki-view-bounds",
  "qor:wiki-view-hide",
  "qor:wiki-view-load",
  "qor:wiki-view-reload",
];

/** Null when the registry cannot list its channels. */
export function registeredInvokeChannels(): Set<string> | null {
  try {
    return new Set(desktop().requests.channels());
  } catch {
    return null;
  }
}

/**
 * A bridge member without a handler would only fail when somebody first uses it. A development build stops here instead;
 * an installed one starts all the same.
 */
export function runIpcSelfCheck(): void {
  const registered = registeredInvokeChannels();
  if (!registered) {
    log.warn("[qor-desktop] IPC self-check skipped: the handler registry is unavailable");
    return;
  }
  const missing = EXPECTED_INVOKE_CHANNELS.filter((channel) => !registered.has(channel));
  if (missing.length === 0) {
    log.info(`[qor-desktop] IPC self-check OK — ${EXPECTED_INVOKE_CHANNELS.length} invoke channels all have handlers`);
    return;
  }
  const report = `[qor-desktop] IPC self-check FAILED — ${missing.length} bridge request channel(s) without a registered host handler: ${missing.join(", ")}`;
  log.error(report);
  if (!desktop().app.isPackaged) throw new Error(report);
}
