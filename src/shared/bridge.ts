import type { RequestMember, SubscriptionMember } from "./bridge-channels";

/** Records that cross the bridge between the host and the pages. */

export interface UserData {
  id: string;
  name: string;
  email: string;
  role: "user" | "admin";
  has_password?: boolean;
  [field: string]: unknown;
}

export interface RendererAuth {
  token: string;
  user: UserData | null;
}

export type AuthResult = { success: true; token: string; user: UserData | null } | { success: false; error: string };

export interface AuthExpired {
  /** The socket's close code, or 401 when the engine refused to renew the token. */
  code: number;
}

export interface TokenRefreshed {
  token: string;
  user?: UserData;
}

export interface RefreshResult {
  ok: boolean;
  invalid: boolean;
}

export interface LogoutResult {
  ok: true;
  wiped: { partition: string; ok: boolean }[];
  views: { name: string; ok: boolean }[];
}

export interface ChannelListEntry {
  slug: string;
  name: string;
  id: string;
  /** 0: a public channel that the user has not joined. */
  is_member?: number | boolean;
  [field: string]: unknown;
}

export type UnreadCounts = Record<string, number>;
export type ConnectionState = "connecting" | "connected" | "disconnected" | "unavailable";
export type ConnectionStates = Record<string, ConnectionState>;

export interface ConnectionChange {
  slug: string;
  connected: boolean;
  /** A replay of missed frames follows. */
  resuming?: boolean;
}

export interface ChannelFrame {
  type: string;
  streamSeq?: number;
  replayed?: boolean;
  clientRequestId?: string;
  [field: string]: unknown;
}

export type ChannelEvent = ChannelFrame & { slug: string };

export interface ChannelCommand {
  type: string;
  [field: string]: unknown;
}

export interface SendResult {
  ok: boolean;
  queued: boolean;
}

export interface NotifPrefRow {
  channel_slug: string;
  channel_name: string | null;
  muted: number;
  mention_only: number;
  updated_at: number;
}

export interface DndSchedule {
  id?: 1;
  enabled: number | boolean;
  /** "HH:MM", local time. */
  start_time: string;
  end_time: string;
  /** Three-letter day names joined by commas. */
  days: string;
}

export interface ApprovalGateRequest {
  approvalId: string;
  toolName: string;
  message?: string;
}

export interface CrewlineNotifyRequest {
  taskId: string;
  taskKey?: string;
  title?: string;
  kind?: "status" | "inbox" | "agent_comment";
  agentName?: string;
  snippet?: string;
  status?: string;
}

export interface RunNotifyRequest {
  traceId: string;
  agentName?: string;
  status?: string;
}

export interface ScheduledNotifyRequest {
  runId: string;
  taskId: string;
  title?: string;
  outcome?: string;
  snippet?: string;
}

export interface ChannelTarget {
  messageId?: string | null;
  threadRootId?: string | null;
}

export interface AgentConversationRef {
  slug: string;
  conversationId: string;
  messageId: string | null;
}

export interface WorkObjectRef {
  type: "approval" | "deliverable";
  id: string;
}

export interface ConnectAppRequest {
  appId: string;
  url: string;
}

export type ExecutionEvent = { traceId: string; type?: string; [field: string]: unknown };
export type ApprovalEvent = { type?: string; [field: string]: unknown };

export type OkOrError = { ok: true } | { ok: false; error?: string };

export interface AdminFetchRequest {
  path: string;
  method?: string;
  headers?: Record<string, string> | [string, string][];
  body?: string | Uint8Array;
  timeout?: number;
}

export interface SerializedAdminResponse {
  status: number;
  statusText: string;
  headers: [string, string][];
  body: Uint8Array;
}

export interface AdminTokenStatus {
  state: "ready" | "locked" | "unreachable";
  migration: string;
  migrationReason: string | null;
  present: boolean;
}

export interface PublicConnection {
  id: string;
  provider_slug: string | null;
  provider_name: string | null;
  account_label: string | null;
  status: "active" | "revoked" | "needs_reauth";
}

export type ConnectionEvent =
  | { kind: "open" | "finalizing"; provider: string | null }
  | { kind: "connected"; provider: string | null; connection: PublicConnection }
  | { kind: "error"; provider: string | null; code: string };

export type ConnectStartResult = { ok: true; expiresAt: string | null } | { ok: false; code: string };

export type AgentLaunchResult = { ok: true; pid: number } | { ok: false; error: string };

export interface LocalLaunchStatus {
  running: boolean;
  pid?: number | null;
  exitCode?: number | null;
}

export interface HostSessionSummary {
  sessions: number;
  turns: number;
  lastUsedAt: number | string | null;
  idleMs: number | null;
}

export interface HostReadiness {
  state: "not-installed" | "needs-login" | "ready";
  version?: string | null;
}

export interface UpdaterState {
  status: "idle" | "checking" | "available" | "not-available" | "downloading" | "downloaded" | "error";
  version: string | null;
  progress: { percent: number; transferred: number; total: number; speed: number } | null;
  error: string | null;
}

export interface ViewBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface EmbeddedViewMountOptions {
  base: string;
  rect: ViewBounds;
  route?: string;
}

export interface EmbeddedViewState {
  status: "loading" | "ready" | "empty" | "failed";
  code?: number | string;
  desc?: string;
}

export type LocalRestResult =
  { ok: true; status: number; data: unknown; meta?: unknown } | { ok: false; code: string; error: string };

export interface LocalRestRequest {
  method?: string;
  path: string;
  body?: unknown;
}

export interface MailboxRequest extends LocalRestRequest {
  query?: Record<string, unknown>;
}

export interface HestomarConnectRequest {
  /** Left out, the remembered key is used. */
  adminApiKey?: string;
  allowedTools?: string[];
  remember?: boolean;
  appId: string;
  serverId: string;
}

export type HestomarConnectResult =
  { ok: true; url: string; tokenStored: boolean; durable?: boolean } | { ok: false; error: string };

export interface HestomarTunnelDown {
  code: number | null;
  reconnect: boolean;
  attempt?: number;
  exhausted?: boolean;
}

export interface CodeDirEntry {
  id: string;
  name: string;
  kind: "dir" | "file";
  size?: number;
}

export interface CodeDirListing {
  entries: CodeDirEntry[];
  truncated: boolean;
}

export interface CodeFileReadResult {
  kind: "text" | "binary" | "too-large";
  name: string;
  size: number;
  /** Only with the kind "text". */
  text?: string;
}

export interface CodeSessionStartResult {
  sessionId: string;
  mode: string;
}

/** `seq` counts from 1 in each session. */
export type CodeSessionEvent = { sessionId: string; seq: number; type: string; [field: string]: unknown };

export type ComputerInputMessage = Record<string, unknown>;

export interface ComputerFrame {
  leaseId: string;
  ts: number;
  jpeg: Uint8Array;
}

export interface ComputerControlState {
  leaseId: string;
  owner: "agent" | "human";
  epoch: number;
}

export type ComputerViewStatus = { leaseId: string } & (
  | { state: "open" | "error" }
  | { state: "rejected"; why: string; epoch?: number }
  | { state: "closed"; code: number; reason: string }
);

export interface LoomcartLogin {
  id: string;
  password: string;
}

export type ThemeMode = "light" | "dark" | "system";
export type UiMode = "classic" | "new";

type Refusal = { ok: false; code?: string; error?: string };
type CodeAnswer<T = object> = Promise<({ ok: true } & T) | { ok: false; code: string }>;
type ViewMountResult = Promise<{ ok: true; sso?: boolean; reason?: string } | Refusal>;
type ViewAnswer = Promise<{ ok: true } | Refusal>;
type Subscribe<T> = (callback: (payload: T) => void) => () => void;

interface CodeRoot {
  rootId: string;
  label: string;
  isolated?: boolean;
  trusted?: boolean;
  projectId?: string;
}

/** The members' signatures; `QorBridge` adds what is missing, so a new channel is never absent. */
interface Signatures {
  login(email: string, password: string): Promise<AuthResult>;
  slackLogin(): Promise<AuthResult>;
  logout(): Promise<LogoutResult>;
  getAuth(): Promise<RendererAuth | null>;
  refreshToken(): Promise<RefreshResult>;
  onAuthExpired: Subscribe<AuthExpired>;
  onTokenRefreshed: Subscribe<TokenRefreshed>;

  getChannels(): Promise<ChannelListEntry[]>;
  getUnreadCounts(): Promise<UnreadCounts>;
  refreshChannels(opts?: { slug: string; dedupe: true }): Promise<{ ok: boolean }>;
  sendMessage(
    slug: string,
    content: string,
    parentId?: string | null,
    alsoSendToChannel?: boolean,
    clientRequestId?: string,
  ): Promise<SendResult>;
  sendWsEvent(
    slug: string,
    event: ChannelCommand,
  ): Promise<{ ok: true; sent: boolean } | { ok: false; error?: string }>;
  sendTyping(slug: string): Promise<{ ok: true }>;
  sendReaction(slug: string, messageId: string, emoji: string): Promise<{ ok: true }>;
  removeReaction(slug: string, messageId: string, emoji: string): Promise<{ ok: true }>;
  markRead(slug: string): Promise<{ ok: true }>;
  getConnectionStates(): Promise<ConnectionStates>;
  setActiveChannel(slug: string | null): Promise<{ ok: true }>;
  navigateToChannel(slug: string): Promise<{ ok: true }>;
  leaveChannel(slug: string): Promise<{ ok: true }>;
  onChannelEvent: Subscribe<ChannelEvent>;
  onConnectionChange: Subscribe<ConnectionChange>;

  getNotifPrefs(): Promise<NotifPrefRow[]>;
  setChannelMuted(slug: string, muted: boolean): Promise<{ ok: true }>;
  setChannelMentionOnly(slug: string, mentionOnly: boolean): Promise<{ ok: true }>;
  getDndSchedule(): Promise<DndSchedule>;
  setDndSchedule(schedule: DndSchedule): Promise<{ ok: true }>;
  getNotificationsEnabled(): Promise<boolean>;
  setNotificationsEnabled(enabled: boolean): Promise<{ ok: true }>;
  notifyApprovalGate(request: ApprovalGateRequest): Promise<OkOrError>;
  notifyCrewline(request: CrewlineNotifyRequest): Promise<OkOrError>;
  notifyRun(request: RunNotifyRequest): Promise<OkOrError>;
  notifyScheduled(request: ScheduledNotifyRequest): Promise<OkOrError>;
  setAgentDemoted(slug: string, demoted: boolean): Promise<{ ok: boolean }>;
  getDemotedAgents(): Promise<string[]>;

  onNavigateRuns: Subscribe<string>;
  onNavigateScheduled: Subscribe<string>;
  onNavigateMission: Subscribe<string>;
  onNavigateWorkObject: Subscribe<WorkObjectRef>;
  onNavigateAgentDraft: Subscribe<string>;
  onNavigateCrewlineTask: Subscribe<string>;
  onNavigateChannel(callback: (slug: string, target: ChannelTarget | null) => void): () => void;
  deepLinkReady(): Promise<{ ok: true; drained: boolean }>;
  onNavigateAgentConversation: Subscribe<Partial<AgentConversationRef>>;
  onNavigateApprovals: Subscribe<{ approvalId?: string }>;
  onConnectApp: Subscribe<ConnectAppRequest>;

  onExecutionEvent: Subscribe<ExecutionEvent>;
  openTraceStream(traceId: string): Promise<OkOrError>;
  closeTraceStream(traceId: string): Promise<{ ok: true }>;
  onApprovalEvent: Subscribe<ApprovalEvent>;
  openApprovalsStream(): Promise<OkOrError>;
  closeApprovalsStream(): Promise<{ ok: true }>;

  adminLogin(secret: string): Promise<{ success: true } | { success: false; error: string }>;
  adminFetch(request: AdminFetchRequest): Promise<SerializedAdminResponse>;
  clearAdminToken(): Promise<OkOrError>;
  appSecretSet(appId: string, serverId: string, token: string): Promise<OkOrError>;
  appSecretClear(appId: string, serverId: string): Promise<OkOrError>;
  appSecretHas(appId: string, serverId: string): Promise<boolean>;
  appSecretClearApp(appId: string): Promise<{ ok: boolean; cleared: number }>;
  appMaterialize(appId: string): Promise<OkOrError>;
  adminTokenStatus(): Promise<AdminTokenStatus>;

  connectionsStart(providerSlug: string): Promise<ConnectStartResult>;
  onConnectionsEvent: Subscribe<Partial<ConnectionEvent>>;

  agentLaunchHere(agentId: string, message: string, opts?: { persistSessions?: boolean }): Promise<AgentLaunchResult>;
  agentHostSessions(
    agentId: string,
    action?: "reset" | "sweep",
  ): Promise<{ ok: boolean; swept?: number } & Partial<HostSessionSummary>>;
  agentLaunchStatus(agentId: string): Promise<LocalLaunchStatus>;
  agentLaunchStop(agentId: string): Promise<{ ok: boolean; stopped: boolean }>;
  agentHostReadiness(): Promise<HostReadiness>;

  codeStatus(): Promise<{ enabled: boolean } | { ok: false; code: string }>;
  codeRootPick(projectId: string): CodeAnswer<{ root?: CodeRoot; cancelled?: true }>;
  codeRootList(projectId: string): CodeAnswer<{ roots: CodeRoot[] }>;
  codeRootListAll(): CodeAnswer<{ roots: CodeRoot[] }>;
  codeRootForget(projectId: string, rootId: string): CodeAnswer;
  codeFsList(projectId: string, rootId: string, entryId?: string): CodeAnswer<CodeDirListing>;
  codeFsRead(projectId: string, rootId: string, entryId: string): CodeAnswer<CodeFileReadResult>;
  codeOpenExternal(projectId: string, rootId: string, target: "vscode" | "folder" | "terminal"): CodeAnswer;
  codeRootIsolation(projectId: string, rootId: string, on: boolean): CodeAnswer<{ isolated: boolean }>;
  codeRootTrust(projectId: string, rootId: string, on: boolean): CodeAnswer<{ trusted: boolean }>;
  codeSessionStart(projectId: string, rootId: string, text: string): CodeAnswer<CodeSessionStartResult>;
  codeSessionPrompt(sessionId: string, text: string): CodeAnswer;
  codeSessionAnswer(sessionId: string, requestId: string, decision: "allow" | "deny"): CodeAnswer;
  codeSessionCancel(sessionId: string): CodeAnswer;
  onCodeSessionEvent: Subscribe<CodeSessionEvent>;

  computerViewOpen(leaseId: string): Promise<{ ok: true } | { ok: false; error: string; status?: number }>;
  computerViewInput(leaseId: string, msg: ComputerInputMessage): Promise<{ ok: true } | { ok: false; error: string }>;
  computerViewClose(leaseId: string): Promise<{ ok: true } | Refusal>;
  onComputerFrame: Subscribe<ComputerFrame>;
  onComputerState: Subscribe<ComputerControlState>;
  onComputerStatus: Subscribe<ComputerViewStatus>;

  updaterState(): Promise<UpdaterState>;
  updaterCheck(): Promise<{ ok: true }>;
  updaterDownload(): Promise<{ ok: true }>;
  updaterInstall(): Promise<{ ok: true }>;
  onUpdaterState: Subscribe<UpdaterState>;
  getAppVersion(): Promise<string>;

  openExternal(url: string): Promise<void>;
  openExternalLink(url: string, linkText?: string): Promise<{ opened: boolean }>;
  writeClipboard(text: string): Promise<{ ok: boolean }>;
  setThemeMode(mode: ThemeMode): Promise<{ ok: boolean }>;
  bootMark(name: "first-paint" | "first-interactive"): Promise<{ ok: true }>;

  hestomarRest(request: LocalRestRequest): Promise<LocalRestResult>;
  hestomarAutoConnect(request: HestomarConnectRequest): Promise<HestomarConnectResult>;
  hestomarAutoConnectStatus(): Promise<{ enabled: boolean; durable: boolean }>;
  hestomarAutoConnectDisable(): Promise<OkOrError>;
  hestomarTunnelStop(): Promise<OkOrError>;
  hestomarTunnelConfigure(
    opts: { token: string; hostname: string } | { clear: true },
  ): Promise<{ ok: true; hasDurable: boolean } | { ok: false; error: string }>;
  onHestomarTunnelDown: Subscribe<HestomarTunnelDown>;
  mailboxRest(request: MailboxRequest): Promise<LocalRestResult>;
  mailboxSetToken(
    opts: { token: string } | { clear: true },
  ): Promise<{ ok: true; hasToken: boolean } | { ok: false; error: string }>;
  mailboxTokenStatus(): Promise<{ hasToken: boolean }>;
  n8nViewMount(opts: { base: string; rect: ViewBounds; path?: string }): ViewMountResult;
  skarvelViewMount(opts: EmbeddedViewMountOptions): ViewMountResult;
  loomcartViewMount(opts: EmbeddedViewMountOptions & { secret: string }): ViewMountResult;
  wikiViewMount(opts: EmbeddedViewMountOptions): ViewMountResult;
  n8nViewBounds(rect: ViewBounds): ViewAnswer;
  n8nViewHide(): ViewAnswer;
  n8nViewLoad(path: string): ViewAnswer;
  n8nViewReload(): ViewAnswer;
  n8nChatShow(): ViewAnswer;
  n8nChatHide(): ViewAnswer;
  skarvelViewBounds(rect: ViewBounds): ViewAnswer;
  skarvelViewHide(): ViewAnswer;
  skarvelViewLoad(route: string): ViewAnswer;
  skarvelViewReload(): ViewMountResult;
  skarvelChatShow(): ViewAnswer;
  skarvelChatHide(): ViewAnswer;
  /** The user's own gateway token; an empty one removes it. */
  skarvelSetSeed(token: string): ViewAnswer;
  skarvelGetSeed(): Promise<string>;
  loomcartViewBounds(rect: ViewBounds): ViewAnswer;
  loomcartViewHide(): ViewAnswer;
  loomcartViewLoad(route: string): ViewAnswer;
  loomcartViewReload(): ViewAnswer;
  loomcartChatShow(): ViewAnswer;
  loomcartChatHide(): ViewAnswer;
  loomcartSetLogin(creds: LoomcartLogin): Promise<{ ok: true; hasLogin: boolean } | Refusal>;
  loomcartLoginStatus(): Promise<{ hasLogin: boolean; hasSecret: boolean }>;
  wikiViewBounds(rect: ViewBounds): ViewAnswer;
  wikiViewHide(): ViewAnswer;
  wikiViewLoad(route: string): ViewAnswer;
  wikiViewReload(): ViewMountResult;
  onSkarvelViewState: Subscribe<EmbeddedViewState>;
  onLoomcartViewState: Subscribe<EmbeddedViewState>;
  onWikiViewState: Subscribe<EmbeddedViewState>;
}

/** The object `qor` on a page's global scope. */
export type QorBridge = Signatures & {
  [M in Exclude<RequestMember, keyof Signatures>]: (...args: unknown[]) => Promise<unknown>;
} & {
  [M in Exclude<SubscriptionMember, keyof Signatures>]: Subscribe<unknown>;
};
