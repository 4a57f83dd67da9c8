/** Every member of the bridge object `qor` and the channel that it speaks on. All else about the bridge is derived from here. */

export const BRIDGE_REQUESTS = {
  // Session and sign-in
  login: "qor:login",
  slackLogin: "qor:slack-login",
  logout: "qor:logout",
  getAuth: "qor:get-auth",
  refreshToken: "qor:refresh-token",
  // Channels and messaging
  getChannels: "qor:get-channels",
  getUnreadCounts: "qor:get-unread-counts",
  refreshChannels: "qor:refresh-channels",
  sendMessage: "qor:send-message",
  sendWsEvent: "qor:send-ws-event",
  sendTyping: "qor:send-typing",
  sendReaction: "qor:send-reaction",
  removeReaction: "qor:remove-reaction",
  markRead: "qor:mark-read",
  getConnectionStates: "qor:get-connection-states",
  setActiveChannel: "qor:set-active-channel",
  navigateToChannel: "qor:navigate-to-channel",
  leaveChannel: "qor:leave-channel",
  // Notification preferences and notification requests
  getNotifPrefs: "qor:get-notif-prefs",
  setChannelMuted: "qor:set-channel-muted",
  setChannelMentionOnly: "qor:set-channel-mention-only",
  getDndSchedule: "qor:get-dnd-schedule",
  setDndSchedule: "qor:set-dnd-schedule",
  getNotificationsEnabled: "qor:get-notifications-enabled",
  setNotificationsEnabled: "qor:set-notifications-enabled",
  notifyApprovalGate: "qor:notify-approval-gate",
  notifyCrewline: "qor:notify-crewline",
  notifyRun: "qor:notify-run",
  notifyScheduled: "qor:notify-scheduled",
  setAgentDemoted: "qor:set-agent-demoted",
  getDemotedAgents: "qor:get-demoted-agents",
  // Navigation and deep links
  deepLinkReady: "qor:deep-link-ready",
  // Live streams
  openTraceStream: "qor:open-trace-stream",
  closeTraceStream: "qor:close-trace-stream",
  openApprovalsStream: "qor:open-approvals-stream",
  closeApprovalsStream: "qor:close-approvals-stream",
  // Administration and app secrets
  adminLogin: "qor:admin-login",
  adminFetch: "qor:admin-fetch",
  clearAdminToken: "qor:clear-admin-token",
  appSecretSet: "qor:app-secret-set",
  appSecretClear: "qor:app-secret-clear",
  appSecretHas: "qor:app-secret-has",
  appSecretClearApp: "qor:app-secret-clear-app",
  appMaterialize: "qor:app-materialize",
  adminTokenStatus: "qor:admin-token-status",
  // OAuth connections
  connectionsStart: "qor:connections-start",
  // Local agent hosting
  agentLaunchHere: "qor:agent-launch-here",
  agentHostSessions: "qor:agent-host-sessions",
  agentLaunchStatus: "qor:agent-launch-status",
  agentLaunchStop: "qor:agent-launch-stop",
  agentHostReadiness: "qor:agent-host-readiness",
  // Code workspace and local code session
  codeStatus: "code:status",
  codeRootPick: "code:root-pick",
  codeRootList: "code:root-list",
  codeRootListAll: "code:root-list-all",
  codeRootForget: "code:root-forget",
  codeFsList: "code:fs-list",
  codeFsRead: "code:fs-read",
  codeOpenExternal: "code:open-external",
  codeRootIsolation: "code:root-isolation",
  codeRootTrust: "code:root-trust",
  codeSessionStart: "code:session-start",
  codeSessionPrompt: "code:session-prompt",
  codeSessionAnswer: "code:session-answer",
  codeSessionCancel: "code:session-cancel",
  // Leased cloud browser viewer
  computerViewOpen: "qor:computer-view-open",
  computerViewInput: "qor:computer-view-input",
  computerViewClose: "qor:computer-view-close",
  // Local tool bridges
  hestomarAutoConnect: "qor:hestomar-auto-connect",
  hestomarAutoConnectStatus: "qor:hestomar-autoconnect-status",
  hestomarAutoConnectDisable: "qor:hestomar-autoconnect-disable",
  hestomarTunnelStop: "qor:hestomar-tunnel-stop",
  hestomarTunnelConfigure: "qor:hestomar-tunnel-configure",
  hestomarRest: "qor:hestomar-rest",
  mailboxRest: "qor:mailbox-rest",
  mailboxSetToken: "qor:mailbox-set-token",
  mailboxTokenStatus: "qor:mailbox-token-status",
  // Embedded tool views
  n8nViewMount: "qor:n8n-view-mount",
  n8nViewBounds: "qor:n8n-view-bounds",
  n8nViewHide: "qor:n8n-view-hide",
  n8nViewLoad: "qor:n8n-view-load",
  n8nViewReload: "qor:n8n-view-reload",
  n8nChatShow: "qor:n8n-chat-show",
  n8nChatHide: "qor:n8n-chat-hide",
  skarvelViewMount: "qor:skarvel-view-mount",
  skarvelViewBounds: "qor:skarvel-view-bounds",
  skarvelViewHide: "qor:skarvel-view-hide",
  skarvelViewLoad: "qor:skarvel-view-load",
  skarvelViewReload: "qor:skarvel-view-reload",
  skarvelSetSeed: "qor:skarvel-set-seed",
  skarvelGetSeed: "qor:skarvel-get-seed",
  skarvelChatShow: "qor:skarvel-chat-show",
  skarvelChatHide: "qor:skarvel-chat-hide",
  loomcartViewMount: "qor:loomcart-view-mount",
  loomcartViewBounds: "qor:loomcart-view-bounds",
  loomcartViewHide: "qor:loomcart-view-hide",
  loomcartViewLoad: "qor:loomcart-view-load",
  loomcartViewReload: "qor:loomcart-view-reload",
  loomcartChatShow: "qor:loomcart-chat-show",
  loomcartChatHide: "qor:loomcart-chat-hide",
  loomcartSetLogin: "qor:loomcart-set-login",
  loomcartLoginStatus: "qor:loomcart-login-status",
  wikiViewMount: "qor:wiki-view-mount",
  wikiViewBounds: "qor:wiki-view-bounds",
  wikiViewHide: "qor:wiki-view-hide",
  wikiViewLoad: "qor:wiki-view-load",
  wikiViewReload: "qor:wiki-view-reload",
  // Updates and application version
  getAppVersion: "app-version",
  updaterState: "updater-state",
  updaterCheck: "updater-check",
  updaterDownload: "updater-download",
  updaterInstall: "updater-install",
  // Shell utilities
  openExternal: "qor:open-external",
  openExternalLink: "qor:open-external-link",
  writeClipboard: "qor:write-clipboard",
  setThemeMode: "qor:set-theme-mode",
  bootMark: "qor:boot-mark",
} as const;

export const BRIDGE_SUBSCRIPTIONS = {
  // Session and sign-in
  onAuthExpired: "qor:auth-expired",
  onTokenRefreshed: "qor:token-refreshed",
  // Channels and messaging
  onChannelEvent: "qor:channel-event",
  onConnectionChange: "qor:connection-change",
  // Navigation and deep links
  onNavigateRuns: "qor:navigate-runs",
  onNavigateScheduled: "qor:navigate-scheduled",
  onNavigateMission: "qor:navigate-mission",
  onNavigateWorkObject: "qor:navigate-work-object",
  onNavigateAgentDraft: "qor:navigate-agent-draft",
  onNavigateCrewlineTask: "qor:navigate-crewline-task",
  onNavigateChannel: "qor:navigate-channel",
  onNavigateAgentConversation: "qor:navigate-agent-conversation",
  onNavigateApprovals: "qor:navigate-approvals",
  onConnectApp: "qor:connect-app",
  // Live streams
  onExecutionEvent: "qor:execution-event",
  onApprovalEvent: "qor:approval-event",
  // OAuth connections
  onConnectionsEvent: "qor:connections-event",
  // Code workspace and local code session
  onCodeSessionEvent: "code:session-event",
  // Leased cloud browser viewer
  onComputerFrame: "qor:computer-frame",
  onComputerState: "qor:computer-state",
  onComputerStatus: "qor:computer-status",
  // Local tool bridges
  onHestomarTunnelDown: "qor:hestomar-tunnel-down",
  // Embedded tool views
  onSkarvelViewState: "qor:skarvel-view-state",
  onLoomcartViewState: "qor:loomcart-view-state",
  onWikiViewState: "qor:wiki-view-state",
  // Updates and application version
  onUpdaterState: "updater-state",
} as const;

export type RequestMember = keyof typeof BRIDGE_REQUESTS;
export type SubscriptionMember = keyof typeof BRIDGE_SUBSCRIPTIONS;
export type RequestChannel = (typeof BRIDGE_REQUESTS)[RequestMember];
export type PushChannel = (typeof BRIDGE_SUBSCRIPTIONS)[SubscriptionMember];

/** Pushes with no payload reach these members as an empty record. */
export const WHOLE_RECORD_MEMBERS: readonly SubscriptionMember[] = [
  "onNavigateAgentConversation",
  "onNavigateApprovals",
  "onConnectionsEvent",
];
