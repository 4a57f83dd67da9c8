/** What the host tells the pages, by the names under which they listen on `qor`. */
export const BRIDGE_SUBSCRIPTIONS = {
  // Session and sign-in
  onAuthExpired: "qor:auth-expired",
  onTokenRefreshed: "qor:token-refreshed",
  // Channels and messaging
  onChannelEvent: "qor:channel-event",
  onConnectionChange: "qor:connection-change",
  // What the pages keep
  onKeptText: "qor:kept-text",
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

export type SubscriptionMember = keyof typeof BRIDGE_SUBSCRIPTIONS;
export type PushChannel = (typeof BRIDGE_SUBSCRIPTIONS)[SubscriptionMember];

/** Pushes with no payload reach these members as an empty record. */
export const WHOLE_RECORD_MEMBERS: readonly SubscriptionMember[] = [
  "onNavigateAgentConversation",
  "onNavigateApprovals",
  "onConnectionsEvent",
];
